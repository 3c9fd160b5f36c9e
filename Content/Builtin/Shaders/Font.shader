// Text: the letters are the alpha of the texture.
Shader "Font" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Letters", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" "IgnoreProjector" = "True" }
        Pass {
            Blend SrcAlpha OneMinusSrcAlpha
            Cull Off
            ZTest Always
            ZWrite Off
            Fog { Mode Off }
            Color [_Color]
            SetTexture [_MainTex] { combine primary, texture * primary }
        }
    }
}
