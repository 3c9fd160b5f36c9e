// A lit surface with holes where its alpha is low, such as leaves and fences.
Shader "Cutout/VertexLit" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _Specular ("Highlight", Color) = (0.5, 0.5, 0.5, 0)
        _Emission ("Glow", Color) = (0, 0, 0, 0)
        _Shininess ("Shininess", Range(0.01, 1)) = 0.7
        _MainTex ("Texture", 2D) = "white" {}
        _Cutoff ("Least alpha to be seen", Range(0, 1)) = 0.5
    }
    SubShader {
        Tags { "Queue" = "AlphaTest" "IgnoreProjector" = "True" }
        AlphaTest Greater [_Cutoff]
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
        Pass {
            Tags { "LightMode" = "VertexLM" }
            BindChannels {
                Bind "Vertex", Vertex
                Bind "TexCoord1", TexCoord0
                Bind "TexCoord", TexCoord1
            }
            SetTexture [nuvak_Lightmap] {
                Matrix [nuvak_LightmapMatrix]
                constantColor [_Color]
                combine texture * constant, constant
            }
            SetTexture [_MainTex] { combine texture * previous Double, texture * previous }
        }
    }
}
