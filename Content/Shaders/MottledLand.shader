// Land with patches of another tint, where the noise and the mask are opaque. They fade with the haze, by the opacity
// of the vertices.
Shader "MottledLand" {
    Properties {
        _Color ("Tint of the patches", Color) = (1, 1, 1, 1)
        _Noise ("Noise (A)", 2D) = "black" {}
        _Mask ("Mask (A)", 2D) = "black" {}
    }
    SubShader {
        Pass {
            Fog { Mode Off }
            BindChannels {
                Bind "Vertex", Vertex
                Bind "Color", Color
                Bind "TexCoord", TexCoord
            }
            SetTexture [_Noise] {
                constantColor [_Color]
                combine primary * constant, texture * primary
            }
            SetTexture [_Mask] { combine previous, texture * previous }
            SetTexture [_Mask] { combine previous lerp (previous) primary }
        }
    }
}
