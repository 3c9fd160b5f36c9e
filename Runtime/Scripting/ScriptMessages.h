// The messages that scripts can receive. A script receives one by having a public method of its name and parameters;
// there is nothing to override or to register. The compiler finds the methods, and refuses a member that has a
// message's name but can't be called: it would be a message that never arrives.
#pragma once

#include "Runtime/BaseClasses/Messages.h"
#include "Runtime/Scripting/Coroutine.h"

namespace Nuvak {

class BitStream;
class Collider;
class RenderTexture;
class Script;
struct NetworkMessageInfo;

/// The messages that the script host and the later rooms send directly, as MESSAGE(name, parameters...). There is also
/// `Start`, once and before the first update, which may be a Coroutine.
#define DIRECT_SCRIPT_MESSAGES(MESSAGE)                                                                                \
    MESSAGE(Awake)                                                                                                     \
    MESSAGE(OnEnable)                                                                                                  \
    MESSAGE(FixedUpdate)                                                                                               \
    MESSAGE(Update)                                                                                                    \
    MESSAGE(LateUpdate)                                                                                                \
    MESSAGE(OnGUI)                                                                                                     \
    MESSAGE(OnRenderObject)                                                                                            \
    MESSAGE(OnRenderImage, RenderTexture*, RenderTexture*) /* source and destination; null is the screen */            \
    MESSAGE(OnDisable)                                                                                                 \
    MESSAGE(OnDestroy)                                                                                                 \
    MESSAGE(OnSerializeNetworkView, BitStream&, const NetworkMessageInfo&)                                             \
    MESSAGE(OnNetworkInstantiate, const NetworkMessageInfo&)

/// Those that arrive as engine messages, with the parameters that the message table gives them.
#define ENGINE_SCRIPT_MESSAGES(MESSAGE)                                                                                \
    MESSAGE(OnApplicationFocus, bool) /* not sent: without the focus, the game is paused */                            \
    MESSAGE(OnApplicationPause, bool)                                                                                  \
    MESSAGE(OnApplicationQuit)                                                                                         \
    MESSAGE(OnBecameInvisible)                                                                                         \
    MESSAGE(OnBecameVisible)                                                                                           \
    MESSAGE(OnCollisionEnter, Collision&)                                                                              \
    MESSAGE(OnCollisionExit, Collision&)                                                                               \
    MESSAGE(OnCollisionStay, Collision&)                                                                               \
    MESSAGE(OnConnectedToServer)                                                                                       \
    MESSAGE(OnDisconnectedFromMasterServer, int)                                                                       \
    MESSAGE(OnDisconnectedFromServer, int)                                                                             \
    MESSAGE(OnFailedToConnect, int)                                                                                    \
    MESSAGE(OnFailedToConnectToMasterServer, int)                                                                      \
    MESSAGE(OnJointBreak, float)                                                                                       \
    MESSAGE(OnLevelWasLoaded, int)                                                                                     \
    MESSAGE(OnMasterServerEvent, int)                                                                                  \
    MESSAGE(OnParticleCollision, GameObject&)                                                                          \
    MESSAGE(OnPlayerConnected, int)                                                                                    \
    MESSAGE(OnPlayerDisconnected, int)                                                                                 \
    MESSAGE(OnPostRender)                                                                                              \
    MESSAGE(OnPreCull)                                                                                                 \
    MESSAGE(OnPreRender)                                                                                               \
    MESSAGE(OnServerInitialized, int)                                                                                  \
    MESSAGE(OnTerrainChanged, int)                                                                                     \
    MESSAGE(OnTriggerEnter, Collider&)                                                                                 \
    MESSAGE(OnTriggerExit, Collider&)                                                                                  \
    MESSAGE(OnTriggerStay, Collider&)                                                                                  \
    MESSAGE(OnWillRenderObject)                                                                                        \
    MESSAGE(SetLightmapIndex, int)                                                                                     \
    MESSAGE(ShiftLightmapIndex, int)

/// A message's method as a plain function.
template <class... Parameters> using ScriptMethod = void (*)(Script& script, Parameters... parameters);

} // namespace Nuvak
