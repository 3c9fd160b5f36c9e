// The rings and stars that a light leaves in the lens.
Shader "Internal-Flare" {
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
            SetTexture [_FlareTexture] { combine texture * primary }
        }
    }
}
