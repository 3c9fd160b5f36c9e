// Light is reckoned at the vertices, so the bumps are not to be seen.
Shader "Reflective/Parallax Diffuse" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture", 2D) = "white" {}
        _Reflectivity ("Colour of the reflection", Color) = (0.5, 0.5, 0.5, 1)
        _Reflection ("Mirrored surroundings", 2D) = "black" { TexGen SphereMap }
        _BumpMap ("Bumps", 2D) = "bump" {}
    }
    Fallback "Reflective/VertexLit"
}
