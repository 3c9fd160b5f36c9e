// One picture before the camera, wherever it looks.
Shader "Skybox Cubed" {
    Properties {
        _Tex ("Sky", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Background" }
        Pass {
            Cull Off
            ZWrite Off
            Fog { Mode Off }
            SetTexture [_Tex] { combine texture }
        }
    }
}
