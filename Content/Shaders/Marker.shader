// The far walls of a box in one clear colour: what stands in it is seen before them as it is.
Shader "Marker" {
    Properties {
        _Color ("Colour", Color) = (1, 1, 1, 1)
    }
    SubShader {
        Tags { "Queue" = "Transparent" }
        Pass {
            Blend SrcAlpha OneMinusSrcAlpha
            ZWrite Off
            Cull Front
            Color [_Color]
        }
    }
}
