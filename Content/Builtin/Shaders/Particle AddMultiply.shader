// Light that adds its full colour and hides what lies behind by its alpha.
Shader "Particles/Additive Multiply" {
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
        }
    }
}
