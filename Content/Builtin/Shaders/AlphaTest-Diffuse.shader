// A lit surface without shine, with holes where its alpha is low.
Shader "Cutout/Diffuse" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture", 2D) = "white" {}
        _Cutoff ("Least alpha to be seen", Range(0, 1)) = 0.5
    }
    Fallback "Cutout/VertexLit"
}
