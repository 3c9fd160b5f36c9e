// White, over everything else.
Shader "Overlay" {
    SubShader {
        Tags { "Queue" = "Overlay" }
        Pass {
            ZTest Always
            ZWrite Off
            Blend SrcAlpha OneMinusSrcAlpha
            Color (1, 1, 1, 0.9)
        }
    }
}
