// Draws depth alone: without GPU programs, normals can't be written down as colours.
Shader "Hidden/Camera-DepthNormalTexture" {
    SubShader {
        Pass {
            ColorMask 0
            Fog { Mode Off }
        }
    }
}
