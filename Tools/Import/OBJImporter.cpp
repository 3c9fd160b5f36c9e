// Wavefront OBJ files. One file is one mesh:
//
//   v x y z [r g b [a]]    a position, with a colour from 0 to 1
//   vt u v, vn x y z       texture coordinates and normals
//   f 1 2 3, f 1/2/3 ...   a polygon, counter-clockwise as seen from its front
//   s 1, s off             faces without normals are smooth within their group, and hard facets without one
//   usemtl NAME            each name is a submesh, in the order in which they first stand
//
// The files' z points at the viewer and the engine's away, so z changes its sign: a model looks the same in both.

#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Utilities/Text.h"
#include "Tools/Import/Importers.h"
#include "Tools/Import/PolygonMesh.h"

#include <algorithm>
#include <charconv>
#include <numeric>
#include <sstream>

namespace Nuvak {

namespace {

class OBJReader {
public:
    PolygonMesh Read(const std::string& text) {
        constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
        std::istringstream lines(text.starts_with(kByteOrderMark) ? text.substr(kByteOrderMark.size()) : text);
        while (lines) {
            const std::vector<std::string> words = ReadWords(lines);
            if (!words.empty()) ReadStatement(words[0], std::span(words).subspan(1));
        }
        if (m_Model.faces.empty()) throw ImportError("This model has no faces.");
        return std::move(m_Model);
    }

private:
    using Words = std::span<const std::string>;

    [[noreturn]] void Fail(const std::string& message) const { throw ImportError(message, m_Line); }

    /// Of one statement: a line, and the next as long as one ends in a backslash.
    std::vector<std::string> ReadWords(std::istream& lines) {
        std::string statement;
        for (std::string line; std::getline(lines, line);) {
            ++m_Line;
            line.resize(std::min(line.size(), line.find('#')));
            statement += line.substr(0, line.find_last_not_of(" \t\r") + 1);
            if (!statement.ends_with('\\')) break;
            statement.back() = ' ';
        }
        std::ranges::replace(statement, '\t', ' ');
        return SplitString(statement, ' ');
    }

    void ReadStatement(const std::string& keyword, Words words) {
        if (keyword == "v")
            ReadPosition(words);
        else if (keyword == "vt") {
            std::vector<float> v = ReadNumbers(words, {1, 2, 3}, "'vt u v'");
            v.resize(2);
            m_Uvs.push_back({v[0], v[1]});
        } else if (keyword == "vn") {
            const std::vector<float> v = ReadNumbers(words, {3}, "'vn x y z'");
            m_Normals.push_back(NormalizeSafe(Vector3f{v[0], v[1], -v[2]}));
        } else if (keyword == "f")
            ReadFace(words);
        else if (keyword == "s")
            m_SmoothingGroup = words.empty() ? 0 : words[0] == "on" ? 1 : ParseInt(words[0]);
        else if (keyword == "usemtl")
            m_Material = std::accumulate(words.begin(), words.end(), std::string());
        else if (keyword != "o" && keyword != "g" && keyword != "mtllib" && keyword != "l" && keyword != "p")
            Fail("Expected v, vt, vn, f, s or usemtl, found '" + keyword + "'.");
    }

    /// A fourth number alone is a weight, which only curves use.
    void ReadPosition(Words words) {
        std::vector<float> v = ReadNumbers(words, {3, 4, 6, 7}, "'v x y z', or with a colour 'v x y z r g b'");
        m_Model.positions.push_back({v[0], v[1], -v[2]});
        m_Colors.emplace_back();
        if (v.size() < 6) return;
        v.resize(7, 1);
        if (std::any_of(v.begin() + 3, v.end(), [](float channel) { return channel < 0 || channel > 1; }))
            Fail("Expected a colour with numbers from 0 to 1.");
        m_Colors.back() = {v[3], v[4], v[5], v[6]};
    }

    template <class T> T ReadNumber(std::string_view word) const {
        T number = 0;
        const auto [end, error] = std::from_chars(word.begin() + word.starts_with('+'), word.end(), number);
        if (error != std::errc() || end != word.end() || !std::isfinite(static_cast<float>(number)))
            Fail("Expected a number, found '" + std::string(word) + "'.");
        return number;
    }

    /// Read with more digits than are kept, so that what is too small for a float becomes 0.
    std::vector<float> ReadNumbers(Words words, std::initializer_list<size_t> counts, const std::string& form) const {
        if (std::ranges::find(counts, words.size()) == counts.end()) Fail("Expected " + form + ".");
        std::vector<float> numbers;
        for (const std::string& word : words) numbers.push_back(static_cast<float>(ReadNumber<double>(word)));
        return numbers;
    }

    /// Counted from 1, or back from the last one so far.
    size_t ReadIndex(const std::string& word, size_t count, const char* kind) const {
        const int64_t number = ReadNumber<int>(word);
        const auto index = static_cast<size_t>(number < 0 ? static_cast<int64_t>(count) + number : number - 1);
        if (index >= count)
            Fail(FormatString("There is no %s %s; %zu stand before this line.", kind, word.c_str(), count));
        return index;
    }

    PolygonMesh::Corner ReadCorner(const std::string& word) const {
        std::string position, uv, normal;
        std::istringstream parts(word);
        std::getline(std::getline(std::getline(parts, position, '/'), uv, '/'), normal);
        PolygonMesh::Corner corner{ReadIndex(position, m_Model.positions.size(), "vertex")};
        corner.color = m_Colors[corner.position];
        if (!uv.empty()) corner.uv = m_Uvs[ReadIndex(uv, m_Uvs.size(), "texture coordinate")];
        if (!normal.empty()) corner.normal = m_Normals[ReadIndex(normal, m_Normals.size(), "normal")];
        // Some programs write a normal without a length where they know none. It would be black.
        if (corner.normal == Vector3f::kZero) corner.normal.reset();
        return corner;
    }

    void ReadFace(Words words) {
        if (words.size() < 3) Fail("A face has at least three corners.");
        PolygonMesh::Face face{.corners = {}, .smoothingGroup = m_SmoothingGroup, .material = m_Material};
        for (const std::string& word : words) face.corners.push_back(ReadCorner(word));
        std::reverse(face.corners.begin() + 1, face.corners.end());
        if (!std::isfinite(GetAreaVector(m_Model.GetPolygon(face)).LengthSquared())) Fail("This face is too large.");
        m_Model.faces.push_back(std::move(face));
    }

    PolygonMesh m_Model;
    std::vector<std::optional<ColorRGBAf>> m_Colors; // of the positions
    std::vector<Vector2f> m_Uvs;
    std::vector<Vector3f> m_Normals;
    int m_Line = 0;
    int m_SmoothingGroup = 0;
    std::string m_Material;
};

} // namespace

std::vector<Object*> ImportOBJ(const ImportedFile& file) { return {OBJReader().Read(file.bytes).MakeMesh()}; }

} // namespace Nuvak
