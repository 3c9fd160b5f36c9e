// Pictures that hang in the sky, beyond light and fog: its blue, the sun and the clouds.
Shader "InTheSky" {
    Properties {
        _MainTex ("Picture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" }
        Pass {
            Blend SrcAlpha OneMinusSrcAlpha
            Cull Off
            ZWrite Off
            Fog { Mode Off }
            SetTexture [_MainTex] { combine texture }
        }
    }
}
