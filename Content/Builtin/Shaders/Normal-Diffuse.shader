// A lit surface without shine. The last stage doubles: ambient light comes at half its strength, and a light of half the
// usual intensity shows the colours in full.
Shader "Diffuse" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Pass {
            Tags { "LightMode" = "Vertex" }
            Lighting On
            Material { Ambient [_Color] Diffuse [_Color] }
            SetTexture [_MainTex] { combine texture * primary Double, texture * primary }
        }
        Pass {
            Name "Lightmapped"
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
