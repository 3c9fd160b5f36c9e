// Lighting after the geometry needs GPU programs; without them the picture stays as it is.
Shader "Internal-PrePassLighting" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    Fallback "Internal-BlitCopy"
}
