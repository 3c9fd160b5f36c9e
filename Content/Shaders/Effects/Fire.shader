// Like smoke, but always in front of it: sorted by distance, the two would change places from frame to frame.
Shader "Effects/Fire" {
    Properties {
        _TintColor ("Tint", Color) = (0.25, 0.25, 0.25, 0.5)
        _MainTex ("Picture", 2D) = "white" {}
    }
    SubShader {
        Tags { "Queue" = "Transparent+1" }
        UsePass "Effects/Smoke/PARTICLES"
    }
}
