#include "Platform/EventFile.h"

#include "Platform/KeyCodes.h"
#include "Platform/Window.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <charconv>
#include <fstream>
#include <map>
#include <stdexcept>
#include <utility>

namespace Nuvak {

namespace {

constexpr std::string_view kBlanks = " \t\r";

using OddLine = std::invalid_argument;

std::string Quoted(std::string_view text) { return "'" + std::string(text) + "'"; }

/// Hands out the words of one line.
class LineReader {
public:
    explicit LineReader(std::string_view line) : m_Rest(line.substr(0, line.find_last_not_of(kBlanks) + 1)) {
        SkipBlanks();
    }

    bool IsAtEnd() const { return m_Rest.empty(); }
    bool StartsWith(char c) const { return m_Rest.starts_with(c); }

    std::string_view ReadRest() {
        RequireMore();
        return std::exchange(m_Rest, {});
    }

    std::string_view ReadWord() {
        RequireMore();
        const std::string_view word = m_Rest.substr(0, m_Rest.find_first_of(kBlanks));
        m_Rest.remove_prefix(word.size());
        SkipBlanks();
        return word;
    }

    template <class Number> Number ReadNumber(Number minimum, Number maximum) {
        const std::string_view word = ReadWord();
        Number number = {};
        const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
        if (error != std::errc() || end != word.data() + word.size()) throw OddLine(Quoted(word) + " is no number");
        if (!(number >= minimum && number <= maximum)) throw OddLine(Quoted(word) + " is out of range");
        return number;
    }

private:
    void RequireMore() const {
        if (m_Rest.empty()) throw OddLine("it ends too early");
    }
    void SkipBlanks() { m_Rest.remove_prefix(std::min(m_Rest.find_first_not_of(kBlanks), m_Rest.size())); }

    std::string_view m_Rest;
};

class EventParser {
public:
    PlatformEvent ReadEvent(LineReader& line) {
        const std::string_view kind = line.ReadWord();
        if (kind == "touch") return ReadTouch(line);
        if (kind == "hover") return HoverEvent{{ReadPixel(line), ReadPixel(line)}};
        if (kind == "way") return MouseWayEvent{{ReadPixel(line), ReadPixel(line)}};
        if (kind == "wheel") return WheelEvent{{0, ReadPixel(line)}};
        if (kind == "key") return ReadKey(line);
        if (kind == "type") return TextEvent{std::string(line.ReadRest())};
        if (kind == "compose") return CompositionEvent{line.IsAtEnd() ? "" : std::string(line.ReadRest())};
        if (kind == "tilt") return AccelerationEvent{{ReadForce(line), ReadForce(line), ReadForce(line)}};
        if (kind == "turn") return ReadTurn(line);
        if (kind == "pause") return PauseEvent();
        if (kind == "resume") return ResumeEvent();
        if (kind == "size") return WindowSizeEvent{ReadSize(line), ReadSize(line)};
        throw OddLine("there is no event " + Quoted(kind) +
                      ", only touch, hover, way, wheel, key, type, compose, tilt, turn, pause, resume and size");
    }

private:
    TouchEvent ReadTouch(LineReader& line) {
        TouchEvent event{.touch = line.ReadNumber<int64_t>(0, INT32_MAX)};
        const auto known = m_Touches.find(event.touch);
        const bool isDown = known != m_Touches.end();
        const std::string_view action = line.ReadWord();
        if (action == "down" || action == "move") {
            event.phase = action == "down" ? kTouchBegan : kTouchMoved;
            event.position = {ReadPixel(line), ReadPixel(line)};
        } else if (action == "up" || action == "cancel") {
            event.phase = action == "up" ? kTouchEnded : kTouchCancelled;
            if (isDown) event.position = known->second;
        } else {
            throw OddLine("a touch can't " + Quoted(action));
        }

        if (isDown == (event.phase == kTouchBegan))
            throw OddLine("touch " + std::to_string(event.touch) + (isDown ? " is down already" : " isn't down"));
        if (event.phase == kTouchBegan || event.phase == kTouchMoved)
            m_Touches[event.touch] = event.position;
        else
            m_Touches.erase(known);
        return event;
    }

    static KeyEvent ReadKey(LineReader& line) {
        const std::string_view rest = line.ReadRest(); // a name may have blanks in it
        const size_t split = std::min(rest.find_last_of(kBlanks), rest.size());
        const std::string_view name = rest.substr(0, split), action = rest.substr(std::min(split + 1, rest.size()));
        const int keyCode = LookUpKeyCode(name);
        if (keyCode == 0) throw OddLine("there is no key " + Quoted(name));
        if (action != "down" && action != "up") throw OddLine("a key goes down or up");
        return {keyCode, action == "down"};
    }

    static TurnEvent ReadTurn(LineReader& line) {
        constexpr std::string_view kNames[] = {"portrait",        "upside-down", "landscape-left",
                                               "landscape-right", "face-up",     "face-down"};
        const std::string_view name = line.ReadWord();
        const auto found = std::ranges::find(kNames, name);
        if (found == std::end(kNames)) throw OddLine("the device can't be turned " + Quoted(name));
        return {static_cast<DeviceOrientation>(kPortrait + (found - kNames))};
    }

    static float ReadPixel(LineReader& line) { return line.ReadNumber<float>(-1e5f, 1e5f); }
    static float ReadForce(LineReader& line) { return line.ReadNumber<float>(-100, 100); }
    static int ReadSize(LineReader& line) { return line.ReadNumber<int>(1, 8192); }

    std::map<int64_t, Vector2f> m_Touches; // where those that are down were last
};

} // namespace

std::optional<EventFile> EventFile::Read(const std::string& path) {
    std::ifstream file(path); // or a pipe
    std::string text;
    std::getline(file, text, '\0');
    if (file.is_open() && !file.bad()) return Parse(text, path);
    ReportMessage("Can't read the events in " + path);
    return std::nullopt;
}

std::optional<EventFile> EventFile::Parse(std::string_view text, const std::string& name) {
    EventFile file;
    EventParser parser;
    for (int number = 1; !text.empty(); ++number) {
        const size_t length = std::min(text.find('\n'), text.size());
        LineReader line(text.substr(0, length));
        text.remove_prefix(std::min(length + 1, text.size()));
        if (line.IsAtEnd() || line.StartsWith('#')) continue;

        try {
            const int firstFrame = file.m_Lines.empty() ? 0 : file.m_Lines.back().frame;
            const int frame = line.ReadNumber<int>(0, INT32_MAX);
            if (frame < firstFrame) throw OddLine("the line before is of a later frame");
            file.m_Lines.push_back({frame, parser.ReadEvent(line)});
            if (!line.IsAtEnd()) throw OddLine(Quoted(line.ReadRest()) + " is too much");
        } catch (const OddLine& problem) {
            ReportMessage(name + ":" + std::to_string(number) + ": " + problem.what());
            return std::nullopt;
        }
    }
    return file;
}

void EventFile::Collect(int frame, Window& window, EventQueue& queue) {
    for (; m_Next < m_Lines.size() && m_Lines[m_Next].frame <= frame; ++m_Next) {
        const PlatformEvent& event = m_Lines[m_Next].event;
        if (const auto* size = std::get_if<WindowSizeEvent>(&event))
            window.Resize(size->width, size->height); // the desktop's events tell what came of it
        else
            queue.Push(event);
    }
}

} // namespace Nuvak
