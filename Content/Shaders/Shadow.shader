// Darkens what it lies on by the opacity of its vertices. It comes before dust and smoke.
Shader "Shadow" {
    SubShader {
        Tags { "Queue" = "Geometry+1" }
        Pass {
            Blend SrcAlpha OneMinusSrcAlpha
            ZWrite Off
            Offset -1, -1
            Fog { Mode Off }
            BindChannels {
                Bind "Vertex", Vertex
                Bind "Color", Color
            }
        }
    }
}
