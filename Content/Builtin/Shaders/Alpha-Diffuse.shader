// A lit surface without shine that lets through what its alpha leaves.
Shader "Transparent/Diffuse" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture", 2D) = "white" {}
    }
    Fallback "Transparent/VertexLit"
}
