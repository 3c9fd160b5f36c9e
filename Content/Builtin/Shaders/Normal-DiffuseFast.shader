// There is no faster way to light a surface than "Diffuse".
Shader "Legacy Shaders/Diffuse Fast" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture", 2D) = "white" {}
    }
    Fallback "Diffuse"
}
