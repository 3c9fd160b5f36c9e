#include "Tools/Import/Score.h"

#include "Runtime/Utilities/Text.h"

#include <sstream>

namespace Nuvak {

namespace {

class ScoreReader {
public:
    void Read(const RecipeValue& phrase) {
        std::istringstream words(phrase.GetText().scalar);
        for (std::string word; words >> word;)
            if (word == "|")
                EndBar(phrase);
            else
                ReadStep(word, phrase);
        if (m_Step != m_BarStart) EndBar(phrase);
    }

    std::vector<ScoreNote> notes;

private:
    void ReadStep(const std::string& word, const RecipeValue& phrase) {
        if (word == "-") {
            for (ScoreNote& note : std::span(notes).subspan(m_FirstHeld)) ++note.steps;
        } else {
            m_FirstHeld = notes.size();
            if (word != ".")
                for (const std::string& name : SplitString(word, '+'))
                    notes.push_back({.key = ReadKey(name, phrase),
                                     .start = m_Step,
                                     .inChord = static_cast<int>(notes.size() - m_FirstHeld),
                                     .beginsBar = m_Step == m_BarStart});
        }
        ++m_Step;
    }

    static int ReadKey(const std::string& name, const RecipeValue& phrase) {
        constexpr std::string_view kLetters = "C D EF G A B";
        const size_t letter = name.empty() ? kLetters.npos : kLetters.find(name.front());
        const int sign = name.size() != 3 ? 0 : name[1] == '#' ? 1 : name[1] == 'b' ? -1 : 0;
        if (letter == kLetters.npos || name.size() != (sign ? 3 : 2) || name.back() < '0' || name.back() > '8')
            phrase.Fail("Expected a note like C4, F#3 or Bb2, found '" + name + "'.");
        return static_cast<int>(letter - kLetters.find('A')) + sign + 12 * (name.back() - '4');
    }

    void EndBar(const RecipeValue& phrase) {
        const int steps = m_Step - m_BarStart;
        if (m_BarSteps == 0) m_BarSteps = steps;
        if (steps != m_BarSteps)
            phrase.Fail(FormatString("Bar %d has %d steps, not %d.", m_BarStart / m_BarSteps + 1, steps, m_BarSteps));
        m_BarStart = m_Step;
    }

    int m_Step = 0, m_BarStart = 0, m_BarSteps = 0;
    size_t m_FirstHeld = 0;
};

} // namespace

std::vector<ScoreNote> ReadScore(const RecipeValue& score) {
    constexpr size_t kMostPhrases = 1000;
    ScoreReader reader;
    for (const RecipeValue& phrase : score.IsList() ? score.GetItems(1, kMostPhrases, "phrases") : std::vector{score}) {
        if (phrase.GetText().kind != TextNode::Kind::Scalar)
            phrase.Fail("Expected notes, like 'C4 - E4 . | G4 - - -'.");
        reader.Read(phrase);
    }
    return std::move(reader.notes);
}

} // namespace Nuvak
