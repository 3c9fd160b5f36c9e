// A picture in its own colours, whatever the light.
Shader "Picture" {
    Properties {
        _MainTex ("Picture", 2D) = "white" {}
    }
    SubShader {
        Pass { SetTexture [_MainTex] { combine texture } }
    }
}
