// Mirrors a picture of the surroundings, as a shiny ball shows them. The texture's alpha says how much.
Shader "Reflective/VertexLit" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _Specular ("Highlight", Color) = (0.5, 0.5, 0.5, 1)
        _Shininess ("Shininess", Range(0.01, 1)) = 0.7
        _MainTex ("Texture and reflection (alpha)", 2D) = "white" {}
        _Reflectivity ("Colour of the reflection", Color) = (0.5, 0.5, 0.5, 1)
        _Reflection ("Mirrored surroundings", 2D) = "black" { TexGen SphereMap }
    }
    SubShader {
        Pass {
            Tags { "LightMode" = "Vertex" }
            Lighting On
            Material { Ambient [_Color] Diffuse [_Color] Specular [_Specular] Shininess [_Shininess] }
            SetTexture [_MainTex] { combine texture * primary Double, texture * primary }
        }
        UsePass "Diffuse/LIGHTMAPPED"
        Pass {
            Name "Mirror"
            Tags { "LightMode" = "Always" }
            Blend One One
            ZWrite Off
            Fog { Color (0, 0, 0, 0) }
            SetTexture [_MainTex] { constantColor [_Reflectivity] combine constant * texture alpha }
            SetTexture [_Reflection] { combine texture * previous }
        }
    }
}
