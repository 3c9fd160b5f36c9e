// Where the alpha of the glow texture is high, the surface shows its own colours whatever the light is.
Shader "Self-Illumin/VertexLit" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _Specular ("Highlight", Color) = (0.5, 0.5, 0.5, 1)
        _Shininess ("Shininess", Range(0.01, 1)) = 0.7
        _MainTex ("Texture", 2D) = "white" {}
        _Illumin ("Glow (alpha)", 2D) = "white" {}
    }
    SubShader {
        Pass {
            Tags { "LightMode" = "Vertex" }
            Lighting On
            Material { Ambient [_Color] Diffuse [_Color] Specular [_Specular] Shininess [_Shininess] }
            SetTexture [_Illumin] {
                constantColor (0.5, 0.5, 0.5, 1)
                combine constant lerp(texture) primary, primary
            }
            SetTexture [_MainTex] { combine texture * previous Double, texture * previous }
        }
        UsePass "Diffuse/LIGHTMAPPED"
    }
}
