// Land that has its light and its haze in the colours of its vertices already.
Shader "Land" {
    SubShader {
        Pass {
            Fog { Mode Off }
            BindChannels {
                Bind "Vertex", Vertex
                Bind "Color", Color
            }
        }
    }
}
