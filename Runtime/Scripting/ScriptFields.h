// The two lists that a script's header gives: the fields that are stored, and the statics that change during a run.
#pragma once

#include <tuple>

namespace Nuvak {

/// Names the stored fields of a script, in order: scenes set them and Instantiate copies them. Also for a struct that
/// is such a field. A script that derives from one with fields names those again.
#define SCRIPT_FIELDS(...)                                                                                             \
    template <class TransferFunction> void Transfer(TransferFunction& transfer) {                                      \
        static constexpr ScriptFieldNames kNames(#__VA_ARGS__);                                                        \
        TransferScriptFields(transfer, kNames.text, __VA_ARGS__);                                                      \
    }

/// Names the statics of a script that change. Every player starts with their first values, so that no test sees what
/// another one has left. As a template it is compiled only where the script is implemented.
#define SCRIPT_STATICS(...)                                                                                            \
    template <class = void> static void ResetStatics() {                                                               \
        static const auto firstValues = std::make_tuple(__VA_ARGS__);                                                  \
        std::tie(__VA_ARGS__) = firstValues;                                                                           \
    }

/// "A, B" as one text for each name, with a zero behind it.
template <unsigned kSize> struct ScriptFieldNames {
    char text[kSize] = {};

    constexpr ScriptFieldNames(const char (&list)[kSize]) {
        char* next = text;
        for (const char letter : list)
            if (letter != ' ') *next++ = letter == ',' ? '\0' : letter;
    }
};

template <class TransferFunction, class... Fields>
void TransferScriptFields(TransferFunction& transfer, const char* name, Fields&... fields) {
    ((transfer.Transfer(fields, name), name += __builtin_strlen(name) + 1), ...);
}

} // namespace Nuvak
