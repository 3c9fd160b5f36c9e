// Particles that cover what lies behind them, so that they show against a bright sky too. The tint counts four times,
// and its alpha twice: it can brighten them. All effects draw with this one pass, and so the driver needs only one
// program for them.
Shader "Effects/Smoke" {
    Properties {
        _TintColor ("Tint", Color) = (0.25, 0.25, 0.25, 0.5)
        _MainTex ("Picture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" }
        Pass {
            Name "PARTICLES"
            Blend SrcAlpha OneMinusSrcAlpha
            Cull Off
            ZWrite Off
            Fog { Mode Off }
            BindChannels {
                Bind "Vertex", Vertex
                Bind "Color", Color
                Bind "TexCoord", TexCoord
            }
            SetTexture [_MainTex] {
                constantColor [_TintColor]
                combine constant * primary Quad, constant * primary Double
            }
            SetTexture [_MainTex] { combine texture * previous }
        }
    }
}
