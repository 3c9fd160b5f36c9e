// The blast wave of an explosion. This device can't bend the view, so it is a pale ring that fades with its strength.
Shader "Effects/Haze" {
    Properties {
        _Strength ("Opacity", Float) = 1
        _MainTex ("Picture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" }
        Pass {
            Blend SrcAlpha OneMinusSrcAlpha
            ZWrite Off
            Fog { Mode Off }
            SetTexture [_MainTex] {
                constantColor (1, 1, 1, [_Strength])
                combine texture * constant
            }
        }
    }
}
