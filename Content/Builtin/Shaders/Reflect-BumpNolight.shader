// Mirrors its surroundings and takes no light.
Shader "Reflective/Bumped Unlit" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture and reflection (alpha)", 2D) = "white" {}
        _Reflectivity ("Colour of the reflection", Color) = (0.5, 0.5, 0.5, 1)
        _Reflection ("Mirrored surroundings", 2D) = "black" { TexGen SphereMap }
        _BumpMap ("Bumps", 2D) = "bump" {}
    }
    SubShader {
        Pass {
            Color [_Color]
            SetTexture [_MainTex] { combine texture * primary }
        }
        UsePass "Reflective/VertexLit/MIRROR"
    }
}
