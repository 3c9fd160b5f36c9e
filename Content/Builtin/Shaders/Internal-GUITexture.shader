// Pictures on the screen. Half grey and half opaque show them as they are, so that colours can also brighten.
Shader "Internal-GUITexture" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" }
        Pass {
            Blend SrcAlpha OneMinusSrcAlpha
            Cull Off
            ZTest Always
            ZWrite Off
            Fog { Mode Off }
            BindChannels {
                Bind "Vertex", Vertex
                Bind "Color", Color
                Bind "TexCoord", TexCoord0
            }
            SetTexture [_MainTex] { combine texture * primary Double, texture * primary Double }
        }
    }
}
