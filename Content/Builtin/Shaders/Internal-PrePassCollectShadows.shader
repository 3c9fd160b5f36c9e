// Shadows in screen space need GPU programs; without them the picture stays as it is.
Shader "Internal-PrePassCollectShadows" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    Fallback "Internal-BlitCopy"
}
