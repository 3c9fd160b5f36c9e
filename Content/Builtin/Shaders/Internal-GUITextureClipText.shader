// Text of controls: the letters are the alpha of the texture.
Shader "Internal-GUITextureClipText" {
    Properties {
        _MainTex ("Letters", 2D) = "white" {}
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
            SetTexture [_MainTex] { combine primary, texture * primary }
        }
    }
}
