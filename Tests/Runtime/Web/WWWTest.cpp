// Requests to a real server on the loopback address.
// Also runs under the thread sanitiser.

#include "NuvakEngine/WWW.h"

#include "Runtime/AudioKit/Encoder.h"
#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Images/PNGCodec.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/WebAddress.h"
#include "Runtime/Web/Digests.h"
#include "Runtime/Web/Download.h"
#include "Tests/Damage.h"
#include "Tests/Listening.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Web/WebFixture.h"
#include "Tests/TestScripts.h"

#include <gmock/gmock.h>

using namespace std::string_literals;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Key;
using testing::Not;
using testing::Pair;

namespace {

class Requester : public Script {
public:
    std::string Text;

    Coroutine Fetch(std::string url) {
        const WWW request(url);
        co_yield request;
        Text = request.GetError() + std::string(request.GetText());
    }
};

class WebRequest : public WebFixture {
protected:
    static Ref<Requester> StartFetching(const std::string& url) {
        RegisterTestScripts<Requester>();
        const Ref<Requester> requester = Script::AddComponent<Requester>(Script::CreateGameObject());
        requester->StartCoroutine(requester->Fetch(url));
        return requester;
    }
    std::string WithPassword(const std::string& path) { return (m_Server / path).insert(7, "ann:se%40cret@"); }
};

TestServer::Answer RedirectTo(const std::string& url) { return {.status = 302, .headers = {{"Location", url}}}; }

TestServer::Answer AskForPassword(const TestServer::Request& request) {
    if (request.headers.contains("Authorization")) return {.body = request.headers.at("Authorization")};
    return {.status = 401, .headers = {{"WWW-Authenticate", "Basic realm=\"test\""}}};
}

} // namespace

IMPLEMENT_SCRIPT(Requester)

TEST(WebAddress, IsTakenApartAndPutTogether) {
    const std::pair<std::string, std::string> kCredentials[] = {
        {"http://ann:a@b@host/x", "http://host/x"},
        {"http://host/ann@home", "http://host/ann@home"},
        {"http://host?to=ann@home", "http://host?to=ann@home"},
        {"ann:pw@host", "host"},
    };
    for (const auto& [with, without] : kCredentials) EXPECT_EQ(RemoveCredentials(with), without);
    EXPECT_EQ(EscapeForAddress("Aa-1_ &#?/%é"), "Aa-1_%20%26%23%3F%2F%25%C3%A9");
    EXPECT_EQ(GetFileNameOfAddress("http://host/a/b.pack?from=c/d"), "b.pack");
    EXPECT_TRUE(IsWebAddress("HTTPS://host"));
    for (const char* other : {"file:///etc/passwd", "http", "", "httpx://host"}) EXPECT_FALSE(IsWebAddress(other));
}

TEST(Digests, AreTheStandardOnes) {
    EXPECT_EQ(MD5HexString("a"), "0cc175b9c0f1b6a831c399e269772661");
    EXPECT_EQ(SHA1HexString(""), "da39a3ee5e6b4b0d3255bfef95601890afd80709");
}

TEST_F(WebRequest, TellsHowFarItIsAndGivesItsBytesAtTheEnd) {
    const std::string body = "\0\1\2"s + std::string(997, 'x');
    TestServer::Answer answer = m_Server.HoldBack(body, 250);
    answer.headers = {{"X-Mood", "good"}};
    m_Server.Serve("/slow", answer);
    m_Server.Serve("/", {.status = 302, .headers = {{"Location", "/slow"}, {"X-Mood", "bad"}}});
    const WWW request(m_Server / "");
    EXPECT_EQ(request.GetResponseHeaders(), "");
    ASSERT_TRUE(Eventually([&] { return request.GetProgress() == 0.25f; }));
    RunFrames(30);
    EXPECT_FALSE(request.IsDone());
    EXPECT_EQ(request.GetUploadProgress(), 1);
    EXPECT_THAT(request.GetResponseHeaders(), AllOf(HasSubstr("X-Mood: good\r\n"), Not(HasSubstr("bad"))));
    EXPECT_NEAR(request.GetETA(), 3, 0.2);
    EXPECT_TRUE(request.GetBytes().empty());
    EXPECT_THROW(request.GetText(), ScriptException);

    m_Server.Release();
    EXPECT_EQ(Finish(request).GetText(), body);
    EXPECT_EQ(request.GetProgress(), 1);
    EXPECT_EQ(request.GetETA(), 0);
    request.Cancel();
    EXPECT_EQ(request.GetError(), "") << "What is over can't be cancelled";
}

TEST_F(WebRequest, PostsBodiesAndForms) {
    m_Server.Serve("/in", {});
    Finish(WWW(m_Server / "in", "body", {{"X-Mood", "good"}, {"content-length", "1"}}));
    Finish(WWW(m_Server / "in", "", {{"X-Mood", "good"}}));
    WWWPostForm form;
    form.AddTextField("name", "Größe");
    form.AddBinaryField("file", "\0\r\n--\xff"s);
    Finish(WWW(m_Server / "in", form));
    EXPECT_THAT(WWW(m_Server / "in", "body", {{"X-Mood", "good\r\nX-Other: bad"}}).GetError(), HasSubstr("line break"));

    const auto requests = m_Server.GetRequests();
    ASSERT_EQ(requests.size(), 3u);
    EXPECT_EQ(requests[0].body, "body");
    EXPECT_THAT(requests[0].headers, Contains(Pair("X-Mood", "good")));
    EXPECT_EQ(requests[1].method, "GET");
    EXPECT_THAT(requests[1].headers, Not(Contains(Key("X-Mood"))));
    EXPECT_THAT(requests[2].values, ElementsAre(Pair("file", "\0\r\n--\xff"s), Pair("name", "Größe")));
}

TEST_F(WebRequest, GivesItsPasswordOnlyToItsOwnServerWhenAsked) {
    TestServer other;
    m_Server.Handle("/private", AskForPassword);
    other.Handle("/private", AskForPassword);
    m_Server.Serve("/away", RedirectTo(other / "private"));

    const WWW own = Finish(WWW(WithPassword("private")));
    EXPECT_EQ(own.GetText(), "Basic YW5uOnNlQGNyZXQ=");
    EXPECT_EQ(own.GetUrl(), m_Server / "private");
    EXPECT_THAT(m_Server.GetRequests()[0].headers, Not(Contains(Key("Authorization"))));

    EXPECT_THAT(Finish(WWW(WithPassword("away"))).GetError(), HasSubstr("401"));
    for (const auto& request : other.GetRequests()) EXPECT_THAT(request.headers, Not(Contains(Key("Authorization"))));
}

TEST_F(WebRequest, ReadsALocalFileButIsNeverLedToOne) {
    const std::string path = GetDocumentsPath() + "/my 100% #1.txt";
    WriteBufferToNewFile("secret", 6, path);
    EXPECT_EQ(Finish(WWW(ToFileAddress(path))).GetText(), "secret");

    m_Server.Serve("/trap", RedirectTo(ToFileAddress(path)));
    const WWW trapped = Finish(WWW(m_Server / "trap"));
    EXPECT_NE(trapped.GetError(), "");
    EXPECT_EQ(trapped.GetText(), "");
}

TEST_F(WebRequest, EndsWithAnErrorWhateverTheServerDoes) {
    const auto flood = [](const TestServer::Send& send) {
        while (send(std::string(1 << 16, 'x'))) {
        }
    };
    TestServer stranger(TestServer::kSelfSigned), gone;
    gone.Stop();
    stranger.Serve("/", {.body = "Trust me"});
    m_Server.Serve("/broken", {.status = 500, .body = "4.5"});
    m_Server.Serve("/circle", RedirectTo("/circle"));
    m_Server.Serve("/gigabyte", {.stream = flood, .claimedSize = 1 << 30});
    m_Server.Serve("/flood", {.stream = flood});
    m_Server.Serve("/cut", {.stream = [](const auto& send) { send("Half"); }, .claimedSize = 8});

    const std::pair<std::string, std::string> kCases[] = {
        {"", "address"},
        {"gopher://127.0.0.1", "gopher"},
        {gone / "", "connect"},
        {stranger / "", "certificate"},
        {m_Server / "broken", "500"},
        {m_Server / "circle", "redirects"},
        {m_Server / "gigabyte", "larger"},
        {m_Server / "flood", "larger"},
        {m_Server / "cut", "4 bytes"}, // remain, or are missing
    };
    const NoHugeAllocations modest;
    for (const auto& [url, error] : kCases) {
        const WWW request = Finish(WWW(url, {.size = 1 << 20}));
        EXPECT_THAT(request.GetError(), HasSubstr(error)) << url;
        EXPECT_EQ(request.GetText(), "") << url;
    }
}

TEST_F(WebRequest, ThatNeverEndsIsGivenUpWhileFramesGoOn) {
    m_Server.Serve("/never", m_Server.HoldBack("Wait for it", 4));
    const WWW overdue(m_Server / "never", {.seconds = 2}), cancelled(m_Server / "never");
    RunFrames(50);
    EXPECT_FALSE(overdue.IsDone());
    cancelled.Cancel();
    EXPECT_THAT(cancelled.GetError(), HasSubstr("cancelled"));
    RunFrames(20);
    GetHttpClient().WaitUntilIdle();
    EXPECT_THAT(overdue.GetError(), HasSubstr("Timeout"));
}

TEST_F(WebRequest, ResumesItsCoroutineAndEndsWithIt) {
    m_Server.Serve("/quick", {.body = "Here"});
    m_Server.Serve("/never", m_Server.HoldBack("Wait for it", 4));
    const Ref<Requester> quick = StartFetching(m_Server / "quick");
    GetHttpClient().WaitUntilIdle();
    RunFrames();
    EXPECT_EQ(quick->Text, "Here");

    StartFetching(m_Server / "never");
    ASSERT_TRUE(Eventually([&] { return m_Server.CountRequests("/never") == 1; }));
    Application::LoadLevel("Second");
    RunFrames(2);
    GetHttpClient().WaitUntilIdle(); // with the level went the request

    for (int i = 0; i < 20; ++i) StartFetching(m_Server / (i % 5 ? "quick" : "never"));
    RunFrames(2);
    StopPlayer(); // with requests at every stage
}

TEST_F(WebRequest, GivesPictures) {
    std::vector<uint8_t> file;
    Image picture(4, 2, TextureFormat::RGB24);
    std::fill_n(picture.pixels, 4 * 2 * 3, 200);
    EncodePNG(picture, file);
    m_Server.Serve("/picture", {.body = {file.begin(), file.end()}});
    EXPECT_EQ(Finish(WWW(m_Server / "picture")).GetTexture()->GetDataWidth(), 4);
    EXPECT_EQ(Finish(WWW(m_Server / "missing")).GetTexture()->GetDataWidth(), 8) << "The question mark";
}

TEST_F(WebRequest, GivesClipsThatAreReadyAtTheEndOrWithTheBeginning) {
    const std::vector<uint8_t> file = EncodeWave(MakeSine(440, 8), 1, kOutputRate);
    m_Server.Serve("/tone.WAV", m_Server.HoldBack({file.begin(), file.end()}, file.size() / 2));
    std::optional<WWW> request(m_Server / "tone.WAV?for=me");
    const Ref<AudioClip> whole = GetAudioClip(*request), streamed = GetAudioClip(*request, false, true);
    request.reset(); // the clips keep it going
    ASSERT_TRUE(Eventually([&] { return streamed->GetIsReadyToPlay(); }));
    EXPECT_FALSE(whole->GetIsReadyToPlay());
    m_Server.Release();
    ASSERT_TRUE(Eventually([&] { return whole->GetIsReadyToPlay(); }));
    EXPECT_FLOAT_EQ(whole->GetLength(), 8);
    EXPECT_FLOAT_EQ(streamed->GetLength(), 8);

    const ReportedMessages reported;
    EXPECT_FALSE(GetAudioClip(WWW(m_Server / "tone.ogg")));
    EXPECT_THAT(reported.messages, ElementsAre("Streaming of 'ogg' on this platform is not supported"));
}

TEST_F(WebRequest, ASongPlaysOnceThePictureInFrontOfItHasArrived) {
    constexpr size_t kPictureSize = 200'000;
    m_Server.Serve("/get", m_Server.HoldBack(MakeMPEGFile(8, kPictureSize), kPictureSize - 1));
    const WWW song(m_Server / "get?file=song.mp3");
    const Ref<AudioClip> behindPicture = GetAudioClip(song, false, true);
    ASSERT_TRUE(Eventually([&] { return song.GetDownload()->GetState().size == kPictureSize - 1; }));
    EXPECT_FALSE(behindPicture->GetIsReadyToPlay());
    m_Server.Release();
    ASSERT_TRUE(Eventually([&] { return behindPicture->GetIsReadyToPlay(); }));
    EXPECT_NEAR(behindPicture->GetLength(), 8, 0.15f);
}
