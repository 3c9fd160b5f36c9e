// Pictures of controls. They come cut to the rectangle that may be drawn to.
Shader "Internal-GUITextureClip" {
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
            SetTexture [_MainTex] { combine texture * primary }
        }
    }
}
