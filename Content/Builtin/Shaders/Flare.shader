// Light over everything else.
Shader "Flare" {
    Properties {
        _MainTex ("Texture", 2D) = "black" {}
    }
    SubShader {
        Tags { "Queue" = "Overlay" "IgnoreProjector" = "True" }
        Pass {
            Blend One One
            Cull Off
            ZTest Always
            ZWrite Off
            Fog { Mode Off }
            BindChannels {
                Bind "Vertex", Vertex
                Bind "Color", Color
                Bind "TexCoord", TexCoord
            }
            SetTexture [_MainTex] { combine texture * primary }
        }
    }
}
