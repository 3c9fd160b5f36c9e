// A second picture stuck onto the texture, where its alpha lets it be seen.
Shader "Decal" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
        _MainTex ("Texture", 2D) = "white" {}
        _DecalTex ("Decal", 2D) = "black" {}
    }
    SubShader {
        Pass {
            Tags { "LightMode" = "Vertex" }
            Lighting On
            Material { Ambient [_Color] Diffuse [_Color] }
            SetTexture [_MainTex] { combine texture }
            SetTexture [_DecalTex] { combine texture lerp(texture) previous, previous }
            SetTexture [_DecalTex] { combine previous * primary Double, previous * primary }
        }
        UsePass "Diffuse/LIGHTMAPPED"
    }
}
