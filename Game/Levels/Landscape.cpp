#include "Game/Levels/Landscape.h"

#include "Game/Levels/GroundGrid.h"
#include "Runtime/Scripting/ImplementScript.h"

/// The track stays clear, however deep it goes.
static Atmosphere KeepMistBelow(float height, Atmosphere air) {
    air.MistHeights.y = std::clamp(height, air.MistHeights.x + 1, air.MistHeights.y);
    return air;
}

void Landscape::Show(const GroundGrid& grid, Material& groundMaterial, std::span<const PlacedModel> parts,
                     RandomGenerator& random) {
    Hide();
    LightScene();
    Sun->SetEnabled(true);

    FacetPainter painter(KeepMistBelow(grid.GetLowestOfOutline(), Air),
                         GetTransform(Sunlight).TransformDirection(-Vector3::kForward));
    PaintSheet(Ground, grid, random, painter);
    for (const PlacedModel& part : parts)
        painter.AddModel(*part.model, part.matrix, [&](const Vector3& point) {
            const float ceiling = grid.Sample(grid.GetColumn(point.x), part.ceilingRow).y;
            return FacetCorner{{point.x, std::min(point.y, ceiling), point.z}};
        });
    ShowChunks(painter, groundMaterial);

    for (const LandSheet& sheet : Backdrop) PaintSheet(sheet, grid, random, painter);
    for (const Landmark& landmark : Landmarks)
        painter.AddModel(*landmark.Model, Matrix4x4().SetTRS(landmark.Position, {}, Vector3::kOne * landmark.Size),
                         [&](const Vector3& point) {
                             return FacetCorner{point, {}, landmark.Haze};
                         });
    ShowChunks(painter, *BackdropMaterial);
}

void Landscape::Hide() {
    Sun->SetEnabled(false);
    for (; m_ShownChunks > 0; --m_ShownChunks) GetComponent<Renderer>(m_Chunks[m_ShownChunks - 1])->SetEnabled(false);
}

/// For all that moves, to match what is painted into the land.
void Landscape::LightScene() const {
    RenderSettings::SetAmbientLight(Air.Ambient);
    Sunlight->SetColor(Air.Sunlight);
}

void Landscape::ShowChunks(FacetPainter& painter, Material& material) {
    for (const FacetPainter::Chunk& chunk : painter.TakeChunks()) {
        if (m_ShownChunks == m_Chunks.size()) {
            const Ref<GameObject> object = CreateGameObject("Facets");
            GetTransform(object).SetParent(&GetTransform(), false);
            m_Chunks.push_back(AddComponent<MeshFilter>(object));
            AddComponent<MeshRenderer>(object);
        }
        const Ref<MeshFilter>& filter = m_Chunks[m_ShownChunks++];
        chunk.FillMesh(*filter->GetMesh());
        const Ref<Renderer> renderer = GetComponent<Renderer>(filter);
        renderer->SetMaterial(&material);
        renderer->SetEnabled(true);
    }
}

IMPLEMENT_SCRIPT(Landscape)
