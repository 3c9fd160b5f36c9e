// Light that adds and never gets brighter than white.
Shader "Particles/Additive Smooth" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" "IgnoreProjector" = "True" }
        Pass {
            Blend One OneMinusSrcColor
            Cull Off
            ZWrite Off
            Fog { Color (0, 0, 0, 0) }
            BindChannels {
                Bind "Vertex", Vertex
                Bind "Color", Color
                Bind "TexCoord", TexCoord
            }
            SetTexture [_MainTex] { combine texture * primary }
            SetTexture [_MainTex] { combine previous * primary alpha, previous }
        }
    }
}
