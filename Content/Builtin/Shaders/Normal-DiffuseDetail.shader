// A fine pattern over the texture, for surfaces seen from close by. Grey leaves the texture as it is.
Shader "Diffuse Detail" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture", 2D) = "white" {}
        _Detail ("Detail", 2D) = "gray" {}
    }
    SubShader {
        Pass {
            Tags { "LightMode" = "Vertex" }
            Lighting On
            Material { Ambient [_Color] Diffuse [_Color] }
            SetTexture [_MainTex] { combine texture * primary Double, texture * primary }
            SetTexture [_Detail] { combine previous * texture Double, previous }
        }
        UsePass "Diffuse/LIGHTMAPPED"
    }
}
