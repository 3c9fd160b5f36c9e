// Text on a wall or a sign: like Font, but what stands in front hides it, and so does fog.
Shader "Sign" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Letters", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" "IgnoreProjector" = "True" }
        Pass {
            Blend SrcAlpha OneMinusSrcAlpha
            Cull Off
            ZWrite Off
            Offset -1, -1
            Color [_Color]
            SetTexture [_MainTex] { combine primary, texture * primary }
        }
    }
}
