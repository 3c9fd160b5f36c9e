#include "Runtime/Engine/PlayerLoop.h"

#include "Platform/Window.h"
#include "Runtime/Animation/AnimationManager.h"
#include "Runtime/Audio/AudioManager.h"
#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/Camera/RenderManager.h"
#include "Runtime/Dynamics/PhysicsManager.h"
#include "Runtime/Engine/FrameProfile.h"
#include "Runtime/GUI/GUIManager.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Graphics/QualitySettings.h"
#include "Runtime/Graphics/RenderBufferManager.h"
#include "Runtime/Graphics/Screenshot.h"
#include "Runtime/Input/InputEvent.h"
#include "Runtime/Input/InputManager.h"
#include "Runtime/Input/TouchInput.h"
#include "Runtime/Loading/PreloadManager.h"
#include "Runtime/Meshes/Scene.h"
#include "Runtime/Meshes/SkinnedMeshRenderer.h"
#include "Runtime/Network/MasterServerInterface.h"
#include "Runtime/Network/NetworkManager.h"
#include "Runtime/Particles/ParticleEmitter.h"
#include "Runtime/Particles/TrailRenderer.h"
#include "Runtime/Scripting/DelayedCallManager.h"
#include "Runtime/Scripting/SendMessageQueue.h"
#include "Runtime/Settings/TimeManager.h"
#include "Runtime/Utilities/FrameArena.h"
#include "Runtime/Utilities/PerPlayer.h"

#include <algorithm>

namespace Nuvak {

namespace {

constexpr int kUsualFrameRate = 30;
constexpr int kHighestFrameRate = 1000;

struct TargetFrameRate {
    int framesPerSecond = -1;
};

TargetFrameRate& GetTarget() {
    static PerPlayer<TargetFrameRate> target;
    return *target;
}

using enum FrameProfile::Work;

void Draw() {
    // A window with samples serves levels without them too.
    GetGfxDevice().SetMultisampling(GetManager<QualitySettings>()->GetCurrent().antiAliasing > 1);
    FrameProfile::Begin(kDrawing);
    GetRenderManager().RenderOffscreenCameras();
    GetRenderManager().RenderCameras();
    FrameProfile::Begin(kGUI);
    GetGUIManager().DoRepaint();
}

} // namespace

void SetTargetFrameRate(int framesPerSecond) { GetTarget().framesPerSecond = framesPerSecond; }
int GetTargetFrameRate() { return GetTarget().framesPerSecond; }

int GetEffectiveTargetFrameRate() {
    const int wanted = GetTargetFrameRate();
    return wanted > 0 ? std::min(wanted, kHighestFrameRate) : kUsualFrameRate;
}

void PresentFrame(Window& window) {
    if (IsScreenshotRequested()) CapturePendingScreenshot();
    window.Present();
    GetGfxDevice().GetStats().ResetFrame();
}

void WaitForNextFrame() { GetTimeManager().WaitForTargetFrameRate(GetEffectiveTargetFrameRate()); }

void RedrawFrame() {
    Draw();
    GetFrameArena().Reset();
}

void PlayerLoop(JobScheduler& jobs) {
    TimeManager& time = GetTimeManager();
    InputManager& input = GetInputManager();
    DelayedCallManager& calls = GetDelayedCallManager();
    PhysicsManager& physics = GetPhysicsManager();
    AudioManager& audio = GetAudioManager();
    AnimationManager& animations = *GetManager<AnimationManager>();

    time.Update();
    GetPreloadManager().Update();

    GetScene().EndFrameVisibility();
    GetRenderBufferManager().GarbageCollect();
    input.ProcessInput(time.GetDeltaTime());
    calls.Update(kFrameStart);

    if (time.GetTimeScale() <= 0) physics.GetScene().ForgetForces();
    for (int step = 0; time.StepFixedCycle(); ++step) {
        if (step == 0) physics.BeforeFixedSteps();
        audio.FixedUpdate();
        FrameProfile::Begin(kScripts);
        GetFixedBehaviourManager().Update();
        FrameProfile::Begin(kAnimation);
        animations.Update();
        FrameProfile::Begin(kPhysics);
        physics.FixedStep();
        calls.Update(kAfterFixedUpdate);
    }
    physics.AfterFixedSteps();

    FrameProfile::Begin(kGUI);
    const bool wasTyping = input.GetTextFieldInput();
    GetGUIManager().DoInputEvents();
    FrameProfile::Begin(kScripts);
    GetBehaviourManager().Update();
    calls.Update(kAfterUpdates);
    FrameProfile::Begin(kAnimation);
    animations.Update();
    FrameProfile::Begin(kScripts);
    physics.AfterUpdate();
    GetNetworkManager().NetworkUpdate();
    GetMasterServerInterface().NetworkUpdate();
    GetLateBehaviourManager().Update();
    calls.Update(kAfterUpdates);
    FrameProfile::Begin(kSound);
    audio.Update();
    FrameProfile::Begin(kParticles);
    ParticleEmitter::UpdateAllEmitters();

    FrameProfile::Begin(kDrawing);
    physics.BeforeRendering();
    TrailRenderer::UpdateAllTrails();
    Renderer::SyncAllPendingWithScene();
    SkinnedMeshRenderer::UpdateAllSkinning(jobs);
    DeliverQueuedMessages();
    GetUpdateManager().Update();

    Draw();
    FrameProfile::Begin(kOther);
    calls.Update(kFrameEnd);

    input.EndFrame();
    if (input.GetTextFieldInput() && !wasTyping) input.ResetInputAxes(); // the keys are the text field's now
    GetTouchInput().EndFrame();
    GetInputEventQueue().EndFrame();
    GetFrameArena().Reset();
}

} // namespace Nuvak
