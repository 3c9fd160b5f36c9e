// A surface that glows by itself.
Shader "Self-Illumin/Diffuse" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture", 2D) = "white" {}
        _Illumin ("Glow (alpha)", 2D) = "white" {}
    }
    Fallback "Self-Illumin/VertexLit"
}
