#pragma once

#include "Tests/TestServer.h"

/// The level server, as the game expects it. It keeps everything in memory, and has neither music nor pictures until a
/// test serves them.
class GameServer : public TestServer {
public:
    GameServer();
    ~GameServer() { Stop(); }

    /// Before anybody asks. `name` is "Big_Jump".
    void AddLevel(const std::string& name, const std::string& bytes);
    void SetRecord(const std::string& name, float seconds) { m_Records[name] = seconds; }

private:
    Answer List() const;
    Answer Upload(const Request& request);
    Answer NoteTime(const Request& request);
    Answer Rate(const Request& request);

    Texts m_Files;
    std::map<std::string, float> m_Records;
    std::map<std::string, std::vector<int>> m_Stars;
};
