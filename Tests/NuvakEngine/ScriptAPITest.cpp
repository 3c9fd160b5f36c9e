#include "Platform/Folders.h"
#include "Runtime/Scripting/SendMessageQueue.h"
#include "Runtime/Utilities/File.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Engine/Actor.h"
#include "Tests/TestScripts.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

class Purse : public Script {
public:
    int Coins = 0;
    float Weight = 0;
    void TakeCoins(int coins) { Coins = coins; }
    void TakeWeight(float weight) { Weight = weight; }
};

class ScriptAPI : public PlayerWithActors {
protected:
    static constexpr std::string_view kContent = R"(
BuildSettings: {levels: [Levels/Only]}
TagManager: {tags: [Trap]}
--- # Levels/Only
objects:
  - Hero: {components: [Actor]}
  - Pit: {tag: Trap, children: [Spikes: {tag: Trap}]}
)";
    ScriptAPI() { StartPlayer(kContent); }
};

} // namespace

IMPLEMENT_SCRIPT(Purse, CalledByName<&Purse::TakeCoins>, CalledByName<&Purse::TakeWeight>)

TEST_F(ScriptAPI, FindsMakesAndDescribesObjects) {
    EXPECT_EQ(Script::FindGameObjectWithTag("Trap"), Script::Find("Pit"));
    EXPECT_EQ(Script::FindGameObjectsWithTag("Trap").GetLength(), 2);
    EXPECT_FALSE(Script::FindGameObjectWithTag("Untagged"));
    EXPECT_FALSE(Script::Find("/Spikes"));

    const Ref<GameObject> made = Script::CreateGameObject();
    Script::SetTag(made, "Trap");
    EXPECT_TRUE(Script::CompareTag(made, "Trap"));
    EXPECT_EQ(Script::FindGameObjectsWithTag("Trap")[2], made);
    EXPECT_EQ(Script::Describe(Script::AddComponent(made, "Actor")), "New Game Object (Actor)");
    EXPECT_EQ(Script::Describe(Script::GetComponent(made, "Transform")), "New Game Object (NuvakEngine.Transform)");

    const ReportedMessages reported;
    for (const char* name : {"Nothing", "Material", "MonoBehaviour"}) EXPECT_FALSE(Script::AddComponent(made, name));
    EXPECT_THAT(reported.messages,
                ElementsAre(HasSubstr("'Nothing' doesn't exist"), HasSubstr("not derived from Component"),
                            HasSubstr("the script couldn't be found")));
}

TEST_F(ScriptAPI, WrongNamesAndIndicesAreErrorsOfTheScript) {
    const std::pair<void (*)(), const char*> kCases[] = {
        {[] { Input::GetKey(530); }, "Invalid KeyCode enum."},
        {[] { Input::GetKeyDown("Space"); },
         "Input Key named: Space is unknown\nKeys have names like 'left shift'. Did you mean 'space'?"},
        {[] { Input::GetTouch(0); }, "Index out of bounds."},
        {[] { Script::FindGameObjectWithTag("trab"); },
         "Tag: trab is not defined!\nHere Project.yaml adds one by 'TagManager: {tags: [trab]}'. Did you mean 'Trap'?"},
    };
    for (const auto& [call, message] : kCases)
        EXPECT_THAT([&] { call(); }, ThrowsMessage<ScriptException>(testing::StrEq(message)));
    EXPECT_FALSE(Input::GetKey(0));
    EXPECT_FALSE(Input::GetMouseButton(1000));

    const ReportedMessages reported;
    EXPECT_EQ(Input::GetAxis("Horizntal"), 0);
    Script::SendMessage(Script::Find("Pit"), "Fill");
    EXPECT_THAT(reported.messages, ElementsAre("There is no input axis 'Horizntal'. Did you mean 'Horizontal'?",
                                               HasSubstr("No script has a method 'Fill' that is called by name")));
}

TEST_F(ScriptAPI, TypedTextGoesToTheKeyboardAndNotToTheGame) {
    const iPhoneKeyboard keyboard = iPhoneKeyboard::Show("Hill");
    parts["Hero.Update"] = [](Actor&) { EXPECT_FALSE(Input::GetAnyKeyDown()); };
    Send(KeyEvent{'s', true});
    Send(TextEvent{"s"});
    RunFrames(1);
    EXPECT_EQ(keyboard.GetText(), "Hills");
    EXPECT_FALSE(keyboard.GetDone());
    Application::LoadLevel(0);
    RunFrames(1);
    EXPECT_TRUE(keyboard.GetDone()) << "it doesn't outlive its level";
}

TEST_F(ScriptAPI, QueuedMessagesArriveAfterTheUpdatesAndNeverHoldTheFrame) {
    RunFrames(1);
    TakeTrace();
    parts["Hero.first"] = [](Actor&) { QueueSendMessage("Hero", "Hear", "third"); };
    QueueSendMessage("Hero", "Hear", "first");
    QueueSendMessage("Nobody", "Hear", "lost");
    QueueSendMessage("Hero", "Hear", "second");
    RunFrames(1);
    EXPECT_EQ(TakeTrace(), "Hero.Update, Hero.first, Hero.second, Hero.third");

    parts["Hero.again"] = [](Actor&) { QueueSendMessage("Hero", "Hear", "again"); };
    QueueSendMessage("Hero", "Hear", "again");
    EXPECT_TRUE(RunFrames(1));
    parts.clear();
    RunFrames(1);
}

TEST_F(ScriptAPI, QueuedNumbersStayNumbers) {
    RegisterTestScripts<Purse>();
    const Ref<Purse> purse = Script::AddComponent<Purse>(Script::Find("Pit"));
    QueueSendMessage("Pit", "TakeCoins", 7);
    QueueSendMessage("Pit", "TakeWeight", 2.5f);
    RunFrames(1);
    EXPECT_EQ(purse->Coins, 7);
    EXPECT_EQ(purse->Weight, 2.5f);
}

TEST_F(ScriptAPI, AScreenshotIsTheNextFrameShownUnderTheLastName) {
    Application::CaptureScreenshot("First.png");
    Application::CaptureScreenshot("Second.png");
    RunFrames(2);
    EXPECT_FALSE(IsRegularFile(GetDocumentsPath() + "/First.png"));
    std::string file;
    ASSERT_TRUE(ReadWholeFileToString(file, GetDocumentsPath() + "/Second.png"));
    constexpr size_t kColourType = 25, kWithoutAlpha = 2;
    EXPECT_EQ(file.at(kColourType), kWithoutAlpha);
}

TEST_F(ScriptAPI, ADrivenRunDrawsTheSameRandomNumbers) {
    const float first = Random::GetValue();
    EXPECT_NE(Random::GetValue(), first);
    StopPlayer();
    StartPlayer(kContent);
    EXPECT_EQ(Random::GetValue(), first);
}

TEST(Convert, ReadsAndWritesNumbers) {
    const std::pair<const char*, float> kFloats[] = {
        {" +1.5\n", 1.5f}, {"-1,234.5e1", -12345}, {".5", 0.5f}, {"1e-60", 0}};
    for (const auto& [text, value] : kFloats) EXPECT_EQ(Convert::ToFloat(text), value) << text;
    for (const char* text : {"", " ", "1 2", "1.2,3", "+-1", "nan", "0x10", "1e"})
        EXPECT_THROW(Convert::ToFloat(text), FormatException) << text;
    EXPECT_THROW(Convert::ToFloat("1e39"), OverflowException);
    for (const float value : {0.1f, 1.0f / 3, -1e20f, 1e-40f})
        EXPECT_EQ(Convert::ToFloat(Convert::ToText(value)), value);
    EXPECT_EQ(Convert::ToText(0.1f), "0.1");

    EXPECT_EQ(Convert::ToInteger(" -2147483648 "), INT32_MIN);
    EXPECT_THROW(Convert::ToInteger("2147483648"), OverflowException);
    EXPECT_THROW(Convert::ToInteger("1.0"), FormatException);
    EXPECT_EQ(Convert::ToInteger<uint8_t>(255.9f), 255);
    EXPECT_EQ(Convert::ToInteger(-1.9f), -1);
    for (const float value : {2147483648.0f, -3e9f, NAN}) EXPECT_THROW(Convert::ToInteger(value), OverflowException);
}
