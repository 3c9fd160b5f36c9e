// Sends "OnGUI". Each event is preceded by a layout event for all scripts, in which they say how deep they lie and
// which windows they have. Input then goes from the front to the back until somebody uses it, and the repaint from the
// back to the front. The windows have their turn between the depths 0 and 1.
#pragma once

#include "Runtime/GUI/GUIOwner.h"
#include "Runtime/Input/InputEvent.h"

#include <map>
#include <memory>
#include <vector>

namespace Nuvak {

class MonoBehaviour;
struct GUIState;
struct GUIWindowRecord;

class GUIManager {
public:
    /// The manager is that of the process until it ends.
    GUIManager();
    ~GUIManager();

    /// Before the updates of a frame: sends the input events that wait.
    void DoInputEvents();
    /// When the cameras are done.
    void DoRepaint();

private:
    struct ScriptEntry {
        MonoBehaviour* script;
        GUIOwner* owner;
    };

    void LayOut(InputEvent event);
    void DispatchInput(const InputEvent& event);
    bool OfferInput(const InputEvent& event);
    size_t CountScriptsBeforeWindows() const;
    void ForgetDestroyedScripts();

    // These answer whether the event was used.
    bool RunScript(const ScriptEntry& entry, const InputEvent& event, bool isPointerCovered = false);
    bool RunWindow(GUIWindowRecord& window, const InputEvent& event, bool isPointerCovered = false);
    template <class Call>
    bool RunPass(GUIOwner& owner, MonoBehaviour* script, const InputEvent& event, bool isPointerCovered, Call call);

    std::unique_ptr<GUIState> m_State;
    std::map<int, GUIOwner> m_Owners;           // by the instance ID of the script's component
    std::vector<ScriptEntry> m_Scripts;         // of this event, front to back
    std::vector<GUIWindowRecord*> m_DueWindows; // those to be painted, while their functions may change the order
    GUIOwner m_KeyboardBar;
};

/// While a player runs.
GUIManager& GetGUIManager();

} // namespace Nuvak
