#include "Tests/NuvakEngine/Namesakes.h"

#include "Tests/PlayerFixture.h"

class Namesakes : public PlayerFixture {};

TEST_F(Namesakes, AScriptCanBeCalledLikeAClassOfTheEngine) {
    RegisterNamesakes();
    StartPlayer(R"(
BuildSettings: {levels: [Levels/First]}
--- # Levels/First
objects: [Somebody: {components: [Player, Plane, Sound: {Nickname: Bang}, Voice]}]
)");
    RunFrames(2);
    EXPECT_EQ(namesakesThatStarted, "Player Knight\nPlane Knight\nBang Knight\nVoice Knight\n");
}
