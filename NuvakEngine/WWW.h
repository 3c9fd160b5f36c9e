// Web requests for scripts.
#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "Runtime/Audio/AudioClip.h"
#include "Runtime/Web/WWW.h"
#include "Runtime/Web/WWWPostForm.h"

namespace Nuvak {

/// A new clip that plays the answer, and keeps the request going. It is ready when all has come, or with `stream` when
/// the beginning has. Null, with a report, when the address names no format that can be played so.
Ref<AudioClip> GetAudioClip(const WWW& request, bool is3D = false, bool stream = false);

} // namespace Nuvak
