// Light is reckoned at the vertices, so the bumps are not to be seen.
Shader "Parallax Diffuse" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture", 2D) = "white" {}
        _BumpMap ("Bumps", 2D) = "bump" {}
    }
    Fallback "Diffuse"
}
