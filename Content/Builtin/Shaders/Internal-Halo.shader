// The glow around lights.
Shader "Internal-Halo" {
    SubShader {
        Tags { "Queue" = "Transparent" }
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
            SetTexture [_HaloFalloff] { combine primary * texture alpha, texture }
        }
    }
}
