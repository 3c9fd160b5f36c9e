// Light that adds to what lies behind, such as fire and sparks.
Shader "Particles/Additive" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" "IgnoreProjector" = "True" }
        Pass {
            Blend SrcAlpha One
            Cull Off
            ZWrite Off
            Fog { Color (0, 0, 0, 0) }
            BindChannels {
                Bind "Vertex", Vertex
                Bind "Color", Color
                Bind "TexCoord", TexCoord
            }
            SetTexture [_MainTex] { combine texture * primary }
        }
    }
}
