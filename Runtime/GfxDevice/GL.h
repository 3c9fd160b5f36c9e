// OpenGL 2.1 and framebuffer objects. Call only what OpenGL ES 1.1 or one of its extensions has too.
#pragma once

#define GL_GLEXT_PROTOTYPES // or the header ends with OpenGL 1.3
#include <GL/gl.h>
