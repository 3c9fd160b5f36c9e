#include "Runtime/GfxDevice/GL.h"
#include "Tests/OffscreenWindow.h"

#include <gtest/gtest.h>

TEST(Window, DrawsWithoutADisplay) {
    OffscreenWindow window(40, 30);
    EXPECT_EQ(window->GetWidth(), 40);
    EXPECT_EQ(window->GetHeight(), 30);

    glClearColor(1, 0, 0.2f, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    window->Present();
    EXPECT_EQ(ReadPixel(39, 29), 0xFF0033FFu);
}

TEST(Window, KeepsItsContextWhenItsSizeChanges) {
    OffscreenWindow window(40, 30);
    glClearColor(0, 1, 0, 1);
    window->Resize(100, 200);
    EXPECT_EQ(window->GetWidth(), 100);
    EXPECT_EQ(window->GetHeight(), 200);
    glClear(GL_COLOR_BUFFER_BIT);
    EXPECT_EQ(ReadPixel(99, 199), 0x00FF00FFu);
}

TEST(Window, OpensAgainAfterItWasClosed) {
    for (int i = 0; i < 3; ++i) {
        OffscreenWindow window;
        glClearColor(0, 0, 1, 1);
        glClear(GL_COLOR_BUFFER_BIT);
        EXPECT_EQ(ReadPixel(0, 0), 0x0000FFFFu);
    }
}
