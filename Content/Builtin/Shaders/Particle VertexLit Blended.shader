// Dust and smoke that the lights of the scene shine on.
Shader "Particles/VertexLit Blended" {
    Properties {
        _MainTex ("Texture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent" "IgnoreProjector" = "True" }
        Pass {
            Tags { "LightMode" = "Vertex" }
            Lighting On
            ColorMaterial AmbientAndDiffuse
            Blend SrcAlpha OneMinusSrcAlpha
            Cull Off
            ZWrite Off
            SetTexture [_MainTex] { combine texture * primary Double, texture * primary }
        }
    }
}
