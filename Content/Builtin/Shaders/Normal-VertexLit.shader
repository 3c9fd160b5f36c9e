// A lit surface that can shine and glow.
Shader "VertexLit" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _Specular ("Highlight", Color) = (0.5, 0.5, 0.5, 1)
        _Emission ("Glow", Color) = (0, 0, 0, 0)
        _Shininess ("Shininess", Range(0.01, 1)) = 0.7
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Pass {
            Tags { "LightMode" = "Vertex" }
            Lighting On
            Material {
                Ambient [_Color]
                Diffuse [_Color]
                Specular [_Specular]
                Emission [_Emission]
                Shininess [_Shininess]
            }
            SetTexture [_MainTex] { combine texture * primary Double, texture * primary }
        }
        UsePass "Diffuse/LIGHTMAPPED"
    }
}
