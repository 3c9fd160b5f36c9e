// Draws nothing but depth.
Shader "Hidden/Camera-DepthTexture" {
    SubShader {
        Pass {
            ColorMask 0
            Fog { Mode Off }
        }
    }
}
