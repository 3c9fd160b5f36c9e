// Covers what lies behind, for textures whose colours are already multiplied by their alpha.
Shader "Particles/Premultiplied" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" "IgnoreProjector" = "True" }
        Pass {
            Blend One OneMinusSrcAlpha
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
