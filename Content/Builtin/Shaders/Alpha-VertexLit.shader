// A lit surface that lets through what its alpha leaves.
Shader "Transparent/VertexLit" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _Specular ("Highlight", Color) = (0.5, 0.5, 0.5, 0)
        _Emission ("Glow", Color) = (0, 0, 0, 0)
        _Shininess ("Shininess", Range(0.01, 1)) = 0.7
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" "IgnoreProjector" = "True" }
        Blend SrcAlpha OneMinusSrcAlpha
        ZWrite Off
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
