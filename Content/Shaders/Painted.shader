// Facets that also take a colour from a spot of the texture, so that one model can have several paints.
Shader "Painted" {
    Properties {
        _MainTex ("Paints", 2D) = "white" {}
    }
    SubShader {
        Pass {
            Tags { "LightMode" = "Vertex" }
            Lighting On
            ColorMaterial AmbientAndDiffuse
            SetTexture [_MainTex] { combine texture * primary Double, primary }
        }
    }
}
