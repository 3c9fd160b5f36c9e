// Sounds from a short text. A .sound file is YAML and says how a sound is made:
//
//   length: 0.4
//   peak: 0.7
//   parts:
//     - {ring: [[1, 1, 0.2], [2.3, 0.5, 0.1]], pitch: 210}
//     - {noise: white, lowpass: [4000, 500], decay: 0.05, level: 0.6}
//
// Times are in seconds, frequencies in hertz; what decays has lost 60 dB by its time. A CURVE is a number, a list of
// numbers that are spread evenly over the part's length, or a list of [time, number].
//
// The file is one part. A part has one source, with that source's options:
//
//   tone: CURVE           a frequency.  harmonics: [1, 0.5, ...] their levels.  vibrato: [frequency, share]
//   noise: white          or brown, which is dull
//   pulses: CURVE         so many clicks a second, for filters to make something of: an engine, a creak, a crackle.
//                         pattern: [1, 0, 0.7] their levels in turn.  jitter: from 0 for even to 1 for chance
//   ring: [[frequency, level, decay], ...]   something that is struck
//   parts: [PART, ...]    all at once.  A part in it may begin later, by  at: TIME
//   scatter: PART         count: so many copies at any time of the length.
//                         detune: the share by which their pitches differ
//   notes: TEXT           as Score.h has it, or a list of such.  step: its time.
//                         instrument: a PART that sounds an A4.
//                         release: for so long a note fades after its last step; it may be 0.
//                         Nobody plays quite evenly: a note comes up to 8 ms late, and each further one of a chord
//                         14 ms after the last
//   like: Sounds/Goal     another .sound file, looked for from this one's folder upwards
//
// These hold for a part and all within it:
//
//   names: {NAME: VALUE}  for any value, whole parts too. The outermost meaning of a name holds
//   length: TIME          else the rest of the part around it, or one second
//   pitch: FACTOR         of tones, pulses and rings; filters stay where they are
//   seed: NUMBER          another chance
//
// And these change a part, in this order, however they are written:
//
//   times: PART           multiplies it with another
//   bands: [[CURVE, quality, level], ...]   keeps what lies around these frequencies: a body, a pipe, a vowel
//   drive: NUMBER         distorts it: a little at 1, a lot at 5
//   lowpass: CURVE        and  highpass: CURVE
//   flutter: [frequency, share]   its level wanders
//   attack: TIME          and  decay: TIME
//   level: CURVE          after it has been brought to a peak of 1
//
// The part that is the whole file may also have these, which  like:  leaves behind:
//
//   peak: NUMBER          of the finished sound; 0.7 without
//   loop: TIME            makes so much more of it, and blends that into its beginning. Other sounds fade at their ends
//   hall: [decay, level]  reverb; not for a loop
//   kind: flat            is heard the same from everywhere;  music  is that, in stereo and streamed
#pragma once

#include "Tools/Import/Importers.h"
#include "Tools/Import/Synthesis.h"

namespace Nuvak {

struct SynthesizedSound {
    Signal samples; ///< those of each frame side by side
    int channels = 1, sampleRate = 0;
    bool isInSpace = true, isMusic = false;
};

/// Throws RecipeMistake.
SynthesizedSound FollowSoundRecipe(const TextNode& recipe, const ImportedFile& file);

} // namespace Nuvak
