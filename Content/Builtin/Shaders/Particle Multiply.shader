// Darkens what lies behind, such as soot. White and no alpha leave it as it is.
Shader "Particles/Multiply" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" "IgnoreProjector" = "True" }
        Pass {
            Blend Zero SrcColor
            Cull Off
            ZWrite Off
            Fog { Color (1, 1, 1, 1) }
            BindChannels {
                Bind "Vertex", Vertex
                Bind "Color", Color
                Bind "TexCoord", TexCoord
            }
            SetTexture [_MainTex] { combine texture * primary }
            SetTexture [_MainTex] { constantColor (1, 1, 1, 1) combine previous lerp(previous) constant }
        }
    }
}
