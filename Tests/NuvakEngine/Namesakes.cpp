#include "Tests/NuvakEngine/Namesakes.h"

#include "NuvakEngine/NuvakEngine.h"
#include "Tests/TestScripts.h"

std::string namesakesThatStarted;

// The engine has another class of each name, which no script's header shows. With the same symbol, the linker would
// take one's constructor for both.
#define NAMESAKE(Name)                                                                                                 \
    class Name : public Script {                                                                                       \
    public:                                                                                                            \
        std::string Nickname = #Name;                                                                                  \
        ScriptArray<std::string> Titles = {"Baron", "Knight"};                                                         \
        SCRIPT_FIELDS(Nickname, Titles)                                                                                \
        void Start() { namesakesThatStarted += Nickname + " " + Titles[1] + "\n"; }                                    \
    };                                                                                                                 \
    IMPLEMENT_SCRIPT(Name)

NAMESAKE(Channel)
NAMESAKE(Download)
NAMESAKE(Effect)
NAMESAKE(File)
NAMESAKE(Mixer)
NAMESAKE(Plane)
NAMESAKE(Player)
NAMESAKE(Sound)
NAMESAKE(Stream)
NAMESAKE(Voice)

void RegisterNamesakes() {
    RegisterTestScripts<Channel, Download, Effect, File, Mixer, Plane, Player, Sound, Stream, Voice>();
}
