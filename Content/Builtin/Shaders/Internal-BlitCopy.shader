// Copies a texture to the target.
Shader "Internal-BlitCopy" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Pass {
            Cull Off
            ZTest Always
            ZWrite Off
            Fog { Mode Off }
            SetTexture [_MainTex] { combine texture }
        }
    }
}
