#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// What the server is told of a ride in the chosen level, and what it answers: the record, and for a shared level its
/// rating. The ride's overlay runs its routines and draws it.
class RideReport {
public:
    Coroutine FetchRatingRoutine();
    Coroutine SubmitTimeRoutine(float seconds);
    Coroutine SubmitRatingRoutine(int stars);

    /// The best time of all.
    std::optional<float> GetRecord() const { return m_Record; }
    /// Nothing when the level isn't shared, or a request for it has failed.
    std::optional<float> GetRating() const { return m_Rating; }
    /// A player rates a level once.
    bool MayRate() const;

private:
    std::optional<float> m_Record, m_Rating;
    bool m_IsRatingSent = false;
};
