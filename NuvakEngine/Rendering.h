// What scripts include to change what is seen: cameras, lights, the sky, renderers with their meshes and materials.
#pragma once

#include "Runtime/Camera/Camera.h"
#include "Runtime/Camera/ImageFilters.h"
#include "Runtime/Camera/Light.h"
#include "Runtime/Camera/RenderSettings.h"
#include "Runtime/Meshes/MeshFilter.h"
#include "Runtime/Meshes/MeshRenderer.h"
