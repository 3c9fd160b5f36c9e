// Lit shapes with their colours in the vertices, such as those of .model files. The stage doubles, as in "Diffuse".
Shader "Facets" {
    Properties {
        _Color ("Tint", Color) = (1, 1, 1, 1)
        _MainTex ("Not shown: a stage needs one", 2D) = "white" {}
    }
    SubShader {
        Pass {
            Tags { "LightMode" = "Vertex" }
            Lighting On
            ColorMaterial AmbientAndDiffuse
            SetTexture [_MainTex] {
                constantColor [_Color]
                combine primary * constant Double, constant
            }
        }
    }
}
