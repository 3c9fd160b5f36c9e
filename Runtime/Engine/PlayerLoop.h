#pragma once

namespace Nuvak {

class JobScheduler;
class Window;

// A frame in its order: the picture of the one before is shown, the player waits, takes the input, and runs the loop.
// So scripts see input that is as fresh as can be.

void PresentFrame(Window& window);
void WaitForNextFrame();
/// Moves time on, lets everything in the game take its turn, and draws.
void PlayerLoop(JobScheduler& jobs);
/// Only draws, for a paused game whose window has lost its picture.
void RedrawFrame();

/// Frames a second that a script asks for; -1 until one does.
void SetTargetFrameRate(int framesPerSecond);
int GetTargetFrameRate();
/// Frames a second that there are, if the machine can.
int GetEffectiveTargetFrameRate();

} // namespace Nuvak
