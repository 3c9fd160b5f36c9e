// Light is reckoned at the vertices, so the bumps are not to be seen.
Shader "Cutout/Bumped Diffuse" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture", 2D) = "white" {}
        _BumpMap ("Bumps", 2D) = "bump" {}
        _Cutoff ("Least alpha to be seen", Range(0, 1)) = 0.5
    }
    Fallback "Cutout/VertexLit"
}
