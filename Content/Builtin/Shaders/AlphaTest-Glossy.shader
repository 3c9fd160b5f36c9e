// Like "Cutout/VertexLit", with a wide highlight.
Shader "Cutout/Specular" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _Specular ("Highlight", Color) = (0.5, 0.5, 0.5, 1)
        _Shininess ("Shininess", Range(0.01, 1)) = 0.1
        _MainTex ("Texture", 2D) = "white" {}
        _Cutoff ("Least alpha to be seen", Range(0, 1)) = 0.5
    }
    Fallback "Cutout/VertexLit"
}
