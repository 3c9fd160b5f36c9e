// Shadows in screen space need GPU programs; without them the picture stays as it is.
Shader "Shadow-ScreenBlur" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    Fallback "Internal-BlitCopy"
}
