// Pictures on the screen that replace what was there, alpha too.
Shader "Internal-GUITextureBlit" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" }
        Pass {
            Blend Off
            Cull Off
            ZTest Always
            ZWrite Off
            Fog { Mode Off }
            BindChannels {
                Bind "Vertex", Vertex
                Bind "Color", Color
                Bind "TexCoord", TexCoord0
            }
            SetTexture [_MainTex] { combine texture * primary }
        }
    }
}
