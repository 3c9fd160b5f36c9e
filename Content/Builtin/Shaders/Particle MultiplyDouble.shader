// Darkens or brightens what lies behind. Grey and no alpha leave it as it is.
Shader "Particles/Multiply Double" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" "IgnoreProjector" = "True" }
        Pass {
            Blend DstColor SrcColor
            Cull Off
            ZWrite Off
            Fog { Color (0.5, 0.5, 0.5, 0.5) }
            BindChannels {
                Bind "Vertex", Vertex
                Bind "Color", Color
                Bind "TexCoord", TexCoord
            }
            SetTexture [_MainTex] { combine texture * primary }
            SetTexture [_MainTex] { constantColor (0.5, 0.5, 0.5, 0.5) combine previous lerp(previous) constant }
        }
    }
}
