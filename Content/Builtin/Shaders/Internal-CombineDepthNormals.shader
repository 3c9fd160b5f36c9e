// Normals as colours need GPU programs; without them the picture stays as it is.
Shader "Internal-CombineDepthNormals" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    Fallback "Internal-BlitCopy"
}
