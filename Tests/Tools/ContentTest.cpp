// The data tool from end to end: texts of content to files of the Data folder, to objects in memory, and back to text.

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/BaseClasses/TransferUtility.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Loading/SerializedFile.h"
#include "Runtime/Math/Angles.h"
#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Meshes/MeshFilter.h"
#include "Runtime/Scripting/Ref.h"
#include "Runtime/Shaders/TextAsset.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"
#include "Tests/Damage.h"
#include "Tests/DataFolder.h"
#include "Tests/EveryClass.h"
#include "Tests/SourceFolder.h"
#include "Tests/TemporaryFolder.h"
#include "Tests/TestScripts.h"
#include "Tools/ContentBuilder.h"
#include "Tools/ContentPrinter.h"
#include "Tools/DataFolderWriter.h"
#include "Tools/Import/Importers.h"

#include <gmock/gmock.h>

#include <fstream>
#include <map>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class ContentTestLever : public Script {
public:
    float Force = 2;
    Ref<Transform> Door;
    Ref<ContentTestLever> Other;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(Force, "Force");
        transfer.Transfer(Door, "Door");
        transfer.Transfer(Other, "Other");
    }
};

} // namespace

IMPLEMENT_SCRIPT(ContentTestLever, RequiresComponent<Transform>)

namespace {

// Two classes with a field of every kind. They borrow the names of two that nobody registers.

/// An asset.
class CGProgram : public TextAsset {
    DECLARE_CLASS(CGProgram, TextAsset)
public:
    std::vector<uint8_t> m_Bytes;
    PPtr<NamedObject> m_Next;
};

struct PipelinePart {
    std::string name = "Tube";
    Vector3f position;
    ColorRGBAf color{1, 1, 1, 1};
    uint8_t count = 1;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(name, "name");
        transfer.Transfer(position, "position");
        transfer.Transfer(color, "color");
        transfer.Transfer(count, "count");
        transfer.Align();
    }
};

/// A component.
class Pipeline : public Component {
    DECLARE_CLASS(Pipeline, Component)
public:
    bool m_IsOpen = true;
    int16_t m_Depth = -3;
    std::vector<PipelinePart> m_Parts = {PipelinePart()};
    std::map<std::string, int> m_Valves;
    std::multimap<int, std::string> m_Labels;
    ColorRGBA32 m_Tint{255, 0, 0, 255};
    ColorRGBAf m_Glow;
    PPtr<Transform> m_End;
    std::vector<PPtr<Component>> m_Neighbours;
    PPtr<CGProgram> m_Archive;
    PPtr<GameObject> m_Model;
};

template <class TransferFunction> void CGProgram::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Bytes, "m_Bytes");
    transfer.Transfer(m_Next, "m_Next");
}

template <class TransferFunction> void Pipeline::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_IsOpen, "m_IsOpen");
    transfer.Transfer(m_Depth, "m_Depth");
    transfer.Align();
    transfer.Transfer(m_Parts, "m_Parts");
    transfer.Transfer(m_Valves, "m_Valves");
    transfer.Transfer(m_Labels, "m_Labels");
    transfer.Transfer(m_Tint, "m_Tint");
    transfer.Transfer(m_Glow, "m_Glow");
    transfer.Transfer(m_End, "m_End");
    transfer.Transfer(m_Neighbours, "m_Neighbours");
    transfer.Transfer(m_Archive, "m_Archive");
    transfer.Transfer(m_Model, "m_Model");
}

IMPLEMENT_CLASS(CGProgram)
IMPLEMENT_CLASS(Pipeline)

/// A Content folder and the Data folder that it becomes.
class Content : public testing::Test {
protected:
    static void SetUpTestSuite() {
        RegisterClass<CGProgram>();
        RegisterClass<Pipeline>();
        RegisterTestScripts<ContentTestLever>();
    }

    Content() { WriteText("Project.yaml", "BuildSettings: {levels: [Levels/A]}"); }
    ~Content() override {
        for (Object* object : Object::FindAllDerivedObjects(Object::kClassID)) Object::DeleteObject(object);
    }

    void WriteText(const std::string& path, const std::string& text) {
        MakeDirectoryTree(GetParentPath(m_Folder / ("Content/" + path)));
        std::ofstream(m_Folder / ("Content/" + path)) << text;
    }

    /// Builds the texts, and gives the mistakes without the folder's path.
    std::vector<std::string> Build(const std::string& contentFolder = "Content",
                                   const std::string& dataFolder = "Data") {
        ContentErrors errors;
        const std::vector<DataFile> files =
            BuildContent(ReadContentFiles(m_Folder / contentFolder, errors), errors, m_LookedUp);
        if (errors.IsEmpty() && !WriteDataFolder(files, m_Folder / dataFolder)) return {"Not written."};
        std::vector<std::string> messages = errors.GetMessages();
        for (std::string& message : messages)
            if (message.starts_with(m_Folder / "Content/")) message.erase(0, (m_Folder / "Content/").size());
        return messages;
    }

    std::string Print(const std::string& file) { return PrintDataFile(m_Folder / ("Data/" + file)); }

    std::string ReadData(const std::string& file, const std::string& dataFolder = "Data") {
        std::string bytes;
        ReadWholeFileToString(bytes, m_Folder / (dataFolder + "/" + file));
        return bytes;
    }

    /// Prints every file of the Data folder, builds the printed texts, and holds the new files against the first.
    void ExpectPrintedFilesBuildTheSame() {
        std::set<std::string> files;
        ASSERT_TRUE(ListFolder(m_Folder / "Data", files) && !files.empty());
        // Pictures and fonts for large windows are drawn anew from their sources, which no text has.
        std::erase_if(files, [](const std::string& file) {
            return file.ends_with(SerializedFile::GetLargeFormsPath("", 2)) ||
                   file.ends_with(SerializedFile::GetLargeFormsPath("", 3));
        });
        MakeDirectoryTree(m_Folder / "Printed");
        for (const std::string& file : files)
            if (!file.ends_with(SerializedFile::GetStreamedDataPath(""))) // printed with the file that it lies beside
                std::ofstream(m_Folder / ("Printed/" + GetFileNamePart(file) + ".yaml")) << PrintDataFile(file);
        ASSERT_THAT(Build("Printed", "Again"), IsEmpty());
        for (const std::string& file : files)
            EXPECT_TRUE(ReadData(GetFileNamePart(file)) == ReadData(GetFileNamePart(file), "Again")) << file;
    }

    /// Loads a level's objects, and gives its roots in their order.
    std::vector<Transform*> LoadLevel(const std::string& file) {
        SetCurrentDirectory(m_Folder / "Data");
        std::vector<int> instanceIDs;
        m_Files.ReadFileAsNewObjects(file, [&](int classID, int instanceID) {
            instanceIDs.push_back(instanceID);
            return !IsDerivedFromClassID(classID, GameManager::kClassID);
        });
        m_Files.IntegrateAllPendingObjects();
        SetCurrentDirectory("");
        std::vector<Transform*> roots;
        ForEachLiving<Transform>(instanceIDs, [&](Transform& transform) {
            if (!transform.GetParent()) roots.push_back(&transform);
        });
        return roots;
    }

    TemporaryFolder m_Folder;
    std::vector<ContentName> m_LookedUp;
    PersistentManager m_Files;
};

Vector3f ReadVector(const TextNode* text, Vector3f value) {
    if (!text) return value;
    for (int axis = 0; axis < 3; ++axis) {
        const std::string names[] = {"x", "y", "z"};
        const TextNode* number = text->kind == TextNode::Kind::List ? &text->children[axis] : text->Find(names[axis]);
        value[axis] = std::stof(number->scalar);
    }
    return value;
}

/// Holds live objects against their text. Their world matrices are worked out from the text alone.
void ExpectObjectsAsInText(const TextNode& list, const std::vector<Transform*>& transforms,
                           const Matrix4x4f& fatherMatrix, int& count) {
    ASSERT_EQ(list.children.size(), transforms.size());
    for (size_t i = 0; i < transforms.size(); ++i) {
        const TextNode& item = list.children[i];
        const bool hasBody = item.kind == TextNode::Kind::Map;
        const TextNode& body = hasBody ? item.children[0] : item;
        const TextNode* components = body.Find("components");
        const TextNode noFields, &fields = components ? components->children[0].children[0] : noFields;
        const TextNode *layer = body.Find("layer"), *tag = body.Find("tag");

        const Transform& transform = *transforms[i];
        const GameObject& gameObject = *transform.GetGameObject();
        EXPECT_EQ(gameObject.GetName(), hasBody ? body.key : item.scalar);
        EXPECT_EQ(TagManager::GetLayerName(gameObject.GetLayer()), layer ? layer->scalar : "Default");
        EXPECT_EQ(TagManager::GetTagName(gameObject.GetTag()), tag ? tag->scalar : "Untagged");
        EXPECT_EQ(gameObject.IsActive(), !body.Find("active"));

        const Quaternionf rotation =
            EulerDegreesToQuaternion(ReadVector(fields.Find("m_LocalRotation"), Vector3f::kZero));
        const Matrix4x4f matrix =
            fatherMatrix * Matrix4x4f().SetTRS(ReadVector(fields.Find("m_LocalPosition"), Vector3f::kZero), rotation,
                                               ReadVector(fields.Find("m_LocalScale"), Vector3f::kOne));
        for (int entry = 0; entry < 16; ++entry)
            EXPECT_NEAR(transform.GetLocalToWorldMatrix().m[entry], matrix.m[entry], 1e-3) << gameObject.GetName();
        EXPECT_NEAR((transform.GetPosition() - matrix.GetTranslation()).Length(), 0, 1e-3) << gameObject.GetName();

        ++count;
        std::vector<Transform*> children;
        for (int child = 0; child < transform.GetChildCount(); ++child) children.push_back(transform.GetChild(child));
        const TextNode* childList = body.Find("children");
        ExpectObjectsAsInText(childList ? *childList : TextNode(), children, matrix, count);
    }
}

} // namespace

TEST_F(Content, SampleLevelGoesToObjectsAndBackToTextUnchanged) {
    ContentErrors errors;
    const std::string source = GetSourceFolder() + "/Tests/Tools/Sample";
    WriteDataFolder(BuildContent(ReadContentFiles(source, errors), errors), m_Folder / "Data");
    ASSERT_THAT(errors.GetMessages(), IsEmpty());

    std::string text;
    ASSERT_TRUE(ReadWholeFileToString(text, source + "/Levels/Hills.yaml"));
    text.erase(0, text.find("objects:")); // the remark in front
    EXPECT_THAT(Print("mainData"), HasSubstr("--- # Levels/Hills\n" + text));

    int count = 0;
    const TextNode level = ParseText(text, "", errors);
    ExpectObjectsAsInText(*level.Find("objects"), LoadLevel("mainData"), Matrix4x4f(), count);
    EXPECT_GT(count, 300);
}

TEST_F(Content, EveryKindOfFieldIsReadAndPrinted) {
    const std::string level = R"(objects:
  - Well:
      children:
        - Pump:
            components:
              - Transform: {m_LocalPosition: {x: 0, y: -0.5, z: 1e+20}}
              - Pipeline:
                  m_IsOpen: false
                  m_Depth: 12
                  m_Parts: [{}, {name: "Bend: left", position: {x: 1, y: 2, z: 3}, color: [1, 0.5, 0, 1], count: 7}]
                  m_Valves: {main: 1, "null": -2}
                  m_Labels: [[4, four], [4, vier]]
                  m_Tint: [0, 128, 255, 255]
                  m_End: ../Pump#2
                  m_Neighbours: [.:Pipeline, ~, /Tank:Pipeline, ..]
        - Pump
  - Tank:
      layer: Water
      tag: Finish
      active: false
      components:
        - Pipeline
)";
    WriteText("Levels/A.yaml", level);
    EXPECT_THAT(Build(), IsEmpty());
    EXPECT_EQ(Print("mainData"), "BuildSettings: {levels: [Levels/A]}\n--- # Levels/A\n" + level);
}

TEST_F(Content, ScriptsAreComponentsWithTheirClassName) {
    const std::string level = R"(objects:
  - Gate:
      components:
        - ContentTestLever: {Force: 3, Door: ., Other: .:ContentTestLever#2}
        - ContentTestLever: {Other: .}
)";
    WriteText("Levels/A.yaml", level);
    EXPECT_THAT(Build(), IsEmpty());
    EXPECT_THAT(Print("mainData"), testing::EndsWith("--- # Levels/A\n" + level));

    const std::vector<Transform*> roots = LoadLevel("mainData");
    ASSERT_EQ(roots.size(), 1u);
    const auto* component = DynamicCast<MonoBehaviour>(roots[0]->GetGameObject()->GetComponentAtIndex(1));
    const auto* lever = dynamic_cast<const ContentTestLever*>(component->GetScript());
    ASSERT_TRUE(lever);
    EXPECT_EQ(lever->Force, 3);
    EXPECT_EQ(lever->Other->Force, 2);
    EXPECT_EQ(lever->Other->Other.Get(), lever);

    WriteText("Levels/A.yaml", "objects: [Gate: {components: [ContentTestLever: {Fork: 3}]}]");
    EXPECT_THAT(Build(), ElementsAre(HasSubstr("ContentTestLever has no field 'Fork'. Did you mean 'Force'?")));
}

TEST_F(Content, SetPrefabsKeepTheirTextButForWhatIsSet) {
    WriteText("Prefabs/Tower.yaml", R"(
Tower:
  tag: Finish
  components: [Transform: {m_LocalPosition: {x: 1, y: 2, z: 3}}]
  children:
    - Bell:
        components: [Pipeline: {m_End: .., m_Depth: 4, m_Glow: [1, 0, 0, 1]}]
    - Bell: {prefab: Prefabs/Bell, set: {Pipeline.m_Depth: 6}}
)");
    WriteText("Prefabs/Bell.yaml", "Bell: {components: [Pipeline: {m_Depth: 5, m_IsOpen: false}]}");
    WriteText("Levels/A.yaml", R"(
objects:
  - Old tower:
      prefab: Prefabs/Tower
      children: [Door]
      set:
        GameObject.layer: Water
        Transform.m_LocalPosition.y: 20
        Bell#2:Pipeline.m_IsOpen: true
        Bell:Pipeline.m_Glow.a: 0.5
        Bell:Pipeline.m_End: /Old tower/Door
)");
    EXPECT_THAT(Build(), IsEmpty());
    EXPECT_THAT(Print("mainData"), HasSubstr(R"(objects:
  - Old tower:
      layer: Water
      tag: Finish
      components:
        - Transform: {m_LocalPosition: {x: 1, y: 20, z: 3}}
      children:
        - Bell:
            components:
              - Pipeline: {m_Depth: 4, m_Glow: [1, 0, 0, 0.5], m_End: ../Door}
        - Bell:
            components:
              - Pipeline: {m_Depth: 6}
        - Door
)"));
}

TEST_F(Content, ModesFlagsAndLayersGoByName) {
    const auto makeLevel = [](const std::string& constraints, const std::string& motion, const std::string& layers) {
        return R"(objects:
  - Wheel:
      components:
        - Rigidbody: {m_Interpolate: Interpolate, m_Constraints: )" +
               constraints + R"(}
        - ConfigurableJoint: {m_YMotion: )" +
               motion + R"(, m_YDrive: {mode: [Position, Velocity]}}
        - Light: {m_Type: Directional, m_CullingMask: )" +
               layers + "}\n";
    };
    const std::string named = makeLevel("[PositionZ, RotationX, RotationY]", "Limited", "[Default, Water]");
    const std::string nameless = makeLevel("57", "7", "{m_Bits: 4097}");
    for (const auto& [text, printed] :
         {std::pair{named, named}, {makeLevel("56", "1", "{m_Bits: 17}"), named}, {nameless, nameless}}) {
        WriteText("Levels/A.yaml", text);
        EXPECT_THAT(Build(), IsEmpty());
        EXPECT_THAT(Print("mainData"), testing::EndsWith(printed));
    }
    WriteText("Levels/A.yaml", makeLevel("[PositionW]", "[Limited, Free]", "[Watr]"));
    EXPECT_THAT(Build(), ElementsAre(HasSubstr(":4: 'PositionW' means nothing here. Did you mean 'PositionX'?"),
                                     HasSubstr(":5: Expected one name. Possible here: Locked, Limited, Free"),
                                     HasSubstr(":6: 'Watr' means nothing here. Did you mean 'Water'?")));
}

TEST_F(Content, PairsOfLayersGoByName) {
    const auto printPhysics = [&](const std::string& matrix) {
        WriteText("Project.yaml", "BuildSettings: {levels: [Levels/A]}\nPhysicsManager:\n  m_LayerCollisionMatrix: " +
                                      matrix + "\nTagManager: {User Layer 8: Debris}\n");
        WriteText("Levels/A.yaml", "objects: []");
        EXPECT_THAT(Build(), IsEmpty());
        return Print("mainData");
    };
    const std::string named = "m_LayerCollisionMatrix: {Water: [Default], Debris: [Water, Debris]}";
    EXPECT_THAT(printPhysics("{Debris: [Debris], Default: [Water], Water: [Debris]}"), HasSubstr(named));
    // Layer 3 has no name.
    const std::string nameless = printPhysics("{m_Rows: [0xfffffff7, 0xffffffff, 0xffffffff, 0xfffffffe]}");
    EXPECT_THAT(nameless, HasSubstr("m_LayerCollisionMatrix: {m_Rows: [4294967287, "));
}

TEST_F(Content, GameObjectsLikeAPrefabChangeWhatItHas) {
    WriteText("Prefabs/Bell.yaml", "Bell: {components: [Pipeline: {m_Depth: 5, m_IsOpen: false}]}");
    WriteText("Prefabs/Tower.yaml", "Tower: {tag: Finish, children: [Bell, Bell: {prefab: Prefabs/Bell}]}");
    WriteText("Prefabs/Steeple.yaml", R"(
Steeple:
  like: Prefabs/Tower
  components: [Transform: {m_LocalScale: {y: 2}}, Pipeline]
  children: [Door, Bell#2: {layer: Water, components: [Pipeline: {m_Depth: 6}]}])");
    WriteText("Levels/A.yaml", "objects: [Church: {prefab: Prefabs/Steeple}]");
    EXPECT_THAT(Build(), IsEmpty());
    EXPECT_THAT(Print("mainData"), testing::EndsWith(R"(
      tag: Finish
      components:
        - Transform: {m_LocalScale: {x: 1, y: 2, z: 1}}
        - Pipeline
      children:
        - Bell
        - Bell:
            layer: Water
            components:
              - Pipeline: {m_IsOpen: false, m_Depth: 6}
        - Door
)"));
}

TEST_F(Content, AssetsLikeAnotherKeepAllThatTheyDontName) {
    WriteText("Project.yaml",
              "BuildSettings: {levels: [Levels/A]}\nResourceManager: {m_Container: {a: Materials/Ash}}");
    WriteText("Materials/Wood.yaml", "Material: {m_SavedProperties: {m_Colors: {_A: [1, 0, 0, 1], _B: [0, 1, 0, 1]}}}");
    WriteText("Materials/Birch.yaml", "like: Materials/Wood\nMaterial: {m_SavedProperties: {m_Floats: {_C: 2}}}");
    WriteText("Materials/Ash.yaml", "like: Materials/Birch\nMaterial: {m_SavedProperties: {m_Colors: {_B: {a: 0.5}}}}");
    WriteText("Levels/A.yaml", "objects: []");
    EXPECT_THAT(Build(), IsEmpty());
    EXPECT_THAT(Print("resources.assets"),
                HasSubstr("{m_Floats: {_C: 2}, m_Colors: {_A: [1, 0, 0, 1], _B: [0, 1, 0, 0.5]}}"));

    WriteText("Materials/Wood.yaml", "like: Materials/Ash");
    EXPECT_THAT(Build(), ElementsAre("Materials/Wood.yaml:1: 'Materials/Wood' ends up being like itself."));
    WriteText("Materials/Wood.yaml", "like: Materials/Asp");
    EXPECT_THAT(Build(), ElementsAre(HasSubstr("no asset 'Materials/Asp' to be like. Did you mean 'Materials/Ash'?")));
}

namespace {

/// Two levels and what they share: A uses Mud and a tower, B uses Mud, too, and Ice; Snow goes only by name.
class SharedContent : public Content {
protected:
    SharedContent() {
        WriteText("Project.yaml", "BuildSettings: {levels: [Levels/A, Levels/B]}");
        WriteText("Levels/A.yaml",
                  "objects: [Well: {components: [Pipeline: {m_Archive: Textures/Mud, m_Model: Prefabs/Tower}]}]");
        WriteText("Levels/B.yaml", R"(objects:
  - Well:
      components:
        - Pipeline: {m_End: Prefabs/Tower/Bell, m_Archive: Textures/Ice}
)");
        WriteText("Prefabs/Tower.yaml",
                  "Tower: {children: [Bell: {components: [Pipeline: {m_Archive: Textures/Mud}]}]}");
        WriteText("Textures/Mud.yaml", "CGProgram: {m_Bytes: AAEC}");
        WriteText("Textures/Ice.yaml", "CGProgram: {m_Name: Thin ice, m_Next: Textures/Mud}");
        WriteText("Textures/Unused.yaml", "CGProgram: {}");
    }
};

} // namespace

TEST_F(SharedContent, AssetsLieInTheFileOfTheLowestLevelThatUsesThem) {
    EXPECT_THAT(Build(), IsEmpty());
    EXPECT_EQ(Print("sharedassets0.assets"), R"(--- # Textures/Mud
CGProgram: {m_Bytes: AAEC}
--- # Prefabs/Tower
Tower:
  children:
    - Bell:
        components:
          - Pipeline: {m_Archive: Textures/Mud}
)");
    EXPECT_EQ(Print("sharedassets1.assets"), R"(--- # Textures/Ice
CGProgram: {m_Name: Thin ice, m_Next: Textures/Mud}
)");
    EXPECT_EQ(Print("level0"), "--- # Levels/B\n" + ReadData("../Content/Levels/B.yaml"));

    SetCurrentDirectory(m_Folder / "Data");
    const std::vector<Transform*> roots = LoadLevel("level0");
    ASSERT_EQ(roots.size(), 1u);
    SetCurrentDirectory(m_Folder / "Data");
    const Pipeline* well = roots[0]->GetComponent<Pipeline>();
    EXPECT_EQ(well->m_End->GetName(), "Bell");
    EXPECT_EQ(well->m_Archive->GetName(), "Thin ice");
    EXPECT_EQ(well->m_Archive->m_Next->GetName(), "Mud");
    EXPECT_EQ(DynamicCast<CGProgram>(well->m_Archive->m_Next.Get())->m_Bytes, std::vector<uint8_t>({0, 1, 2}));
    SetCurrentDirectory("");
}

TEST_F(SharedContent, TheDataFolderNeverHoldsPartsOfTwoBuilds) {
    EXPECT_THAT(Build(), IsEmpty());
    const std::string first = ReadData("mainData");
    WriteText("Project.yaml", "BuildSettings: {levels: [Levels/B]}");
    WriteText("../Data/Notes", "mine");
    RemovePath(m_Folder / "Data/resources.assets");
    MakeDirectoryTree(m_Folder / "Data/resources.assets"); // in the way of the last file
    EXPECT_THAT(Build(), ElementsAre("Not written."));
    EXPECT_TRUE(ReadData("mainData") == first);

    RemovePath(m_Folder / "Data/resources.assets");
    EXPECT_THAT(Build(), IsEmpty());
    std::set<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(m_Folder / "Data"))
        names.insert(entry.path().filename());
    EXPECT_THAT(names, ElementsAre("Notes", "mainData", "resources.assets", "sharedassets0.assets"));
}

TEST_F(SharedContent, PrintedFilesBuildTheSameFilesAgain) {
    EXPECT_THAT(Build(), IsEmpty());
    ExpectPrintedFilesBuildTheSame();
}

TEST_F(Content, EveryFieldOfEveryClassIsPrintedAndBuiltAgain) {
    EveryClass everyClass(EveryClass::kOtherValues);
    TextNode project = TextNode::Map(), level = TextNode::Map();
    for (const std::string& name : ListClassNames("GlobalGameManager"))
        if (name != "ResourceManager") project.Add(name, everyClass.DescribeFields(name));
    for (const std::string& name : ListClassNames("LevelGameManager")) level.Add(name, everyClass.DescribeFields(name));
    std::string managers = PrintText(project);
    const size_t levels = managers.find("levels: [");
    managers.replace(levels, managers.find(']', levels) - levels, "levels: [Levels/A");
    WriteText("Project.yaml", managers + EveryClass::DescribeResources() + everyClass.DescribeAssets());
    WriteText("Levels/A.yaml", PrintText(level) + "objects: [All: {prefab: " + EveryClass::kPrefab + "}]");
    ASSERT_THAT(Build(), IsEmpty());
    ExpectPrintedFilesBuildTheSame();
}

TEST_F(Content, TheGamesOwnContentIsPrintedAndBuiltAgain) {
    const DataFolder game;
    std::filesystem::create_directory_symlink(game.GetPath(), m_Folder / "Data");
    ExpectPrintedFilesBuildTheSame();
    const std::string largeForms = SerializedFile::GetLargeFormsPath(std::string(kBuiltinResourcesFile), 2);
    if (!IsRegularFile(m_Folder / ("Data/" + largeForms))) return; // a game whose GUI never grows
    EXPECT_THAT(Print(largeForms), testing::StartsWith("--- # Builtin/Fonts/Arial\n"));
}

// What a text leaves out is as it would be in an object that a script makes.
TEST_F(Content, FreshObjectsOfEveryClassHaveTheirDefaults) {
    for (const int classID : CollectDerivedClassIDs(Object::kClassID, true)) {
        const std::unique_ptr<Object> object(Object::ProduceObject(classID, 0));
        const std::vector<std::byte> fresh = WriteObjectToBuffer(*object);
        object->ResetToDefaults();
        EXPECT_TRUE(WriteObjectToBuffer(*object) == fresh) << object->GetClassName();
    }
}

/// What a test importer makes of a file: an archive of its bytes that leads to a second one.
static std::vector<Object*> ImportArchives(const ImportedFile& file) {
    if (file.bytes.empty()) throw ImportError("This archive is empty.");
    auto* archive = CreateObject<CGProgram>();
    auto* next = CreateObject<CGProgram>();
    archive->m_Bytes.assign(file.bytes.begin(), file.bytes.end());
    archive->m_Next = next;
    return {archive, next};
}

TEST_F(Content, MustHaveTheNamesThatScriptsLookUp) {
    WriteText("Project.yaml", R"(
BuildSettings: {levels: [Levels/A]}
TagManager: {tags: [Trap]}
ResourceManager: {m_Container: {things/Bike: Prefabs/Bike}})");
    WriteText("Levels/A.yaml", "objects: [Start: {tag: Respawn}]");
    WriteText("Prefabs/Bike.yaml", "Bike: {children: [Wheel]}");
    WriteText("Prefabs/Unused.yaml", "Flag: {tag: Finish}");
    using enum ContentName::Kind;
    m_LookedUp = {{kObject, "Start"}, {kObject, "Wheel"}, {kTag, "Respawn"},
                  {kTag, "Trap"},     {kScene, "a"},      {kResource, "Things/bike"}};
    EXPECT_THAT(Build(), IsEmpty());

    m_LookedUp = {{kObject, "wheel"}, {kObject, "Flag"}, {kTag, "Finish"}, {kScene, "Start"}, {kResource, "Bike"}};
    const std::string place = "ContentTest.cpp:" + std::to_string(m_LookedUp[0].line);
    EXPECT_THAT(Build(), testing::UnorderedElementsAre(
                             HasSubstr(place + ": The content has no game object 'wheel'. Did you mean 'Wheel'?"),
                             HasSubstr("no game object 'Flag'"), HasSubstr("no tag 'Finish'"),
                             HasSubstr("no level 'Start'"), HasSubstr("no resource 'Bike'")));
}

TEST_F(Content, ImportedObjectsCanBeChangedByTheTextBesideTheirFile) {
    GetImporters().push_back({"arc", &ImportArchives});
    WriteText("Levels/A.yaml", "objects: [Well: {components: [Pipeline: {m_Archive: Textures/Mud}]}]");
    WriteText("Textures/Mud.arc", "abc");
    WriteText("Textures/Mud.yaml", "[CGProgram, CGProgram: {m_Name: Second, m_Bytes: AA==}]");
    EXPECT_THAT(Build(), IsEmpty());
    EXPECT_EQ(Print("sharedassets0.assets"), R"(--- # Textures/Mud
- CGProgram: {m_Bytes: YWJj, m_Next: .:CGProgram#2}
- CGProgram: {m_Name: Second, m_Bytes: AA==}
)");

    WriteText("Textures/Mud.arc", "");
    EXPECT_THAT(Build(), ElementsAre("Textures/Mud.arc: This archive is empty."));
    GetImporters().pop_back();
    EXPECT_THAT(Build(),
                ElementsAre(HasSubstr("Textures/Mud.arc: Nothing reads files of this kind. These are read: ")));
}

TEST_F(Content, MistakesNameTheirPlaceAndWhatWasExpected) {
    WriteText("Prefabs/Tower.yaml", "Tower: {children: [Bell]}");
    WriteText("Textures/Mud.yaml", "CGProgram: {}");
    struct {
        std::string well, message;
    } const cases[] = {
        // Fields and values
        {"components: [Pipeline: {m_Dept: 3}]", "Pipeline has no field 'm_Dept'. Did you mean 'm_Depth'?"},
        {"components: [Pipeline: {m_Depth: deep}]",
         "Expected a whole number from -32768 to 32767 for 'm_Depth', found 'deep'."},
        {"components: [Pipeline: {m_Depth: 40000}]",
         "Expected a whole number from -32768 to 32767 for 'm_Depth', found '40000'."},
        {"components: [Pipeline: {m_IsOpen: yes}]", "Expected true or false for 'm_IsOpen', found 'yes'."},
        {"components: [Pipeline: {m_Parts: {}}]", "Expected a list [...] for 'm_Parts', found a mapping."},
        {"components: [Pipeline: {m_Parts: [{color: ff80}]}]",
         "Expected a colour like e4572e or [0.9, 0.3, 0.2, 1] for 'color', found 'ff80'."},
        {"components: [Pipeline: {m_Parts: [{color: [1, 2]}]}]",
         "Expected a colour like e4572e or [0.9, 0.3, 0.2, 1] for 'color', found a list of 2."},
        {"components: [Transform: {m_LocalPosition: [1, 2]}]",
         "Expected 3 numbers for 'm_LocalPosition', found a list of 2."},
        {"components: [Transform: {m_LocalPosition: {x: 1, w: 3}}]", "Vector3f has no field 'w'. Did you mean 'x'?"},
        {"components: [Transform: {position: {}}]",
         "Transform has no field 'position'. Did you mean 'm_LocalPosition'?"},
        {"components: [Transform: {m_LocalScale: {x: nan}}]", "Expected a number for 'x', found 'nan'."},
        {"components: [Transform: {m_Father: /Well}]", "'m_Father' follows from where the object stands."},
        {"components: [Pipeline: m_Depth 3]", "Expected {m_IsOpen: ...} for 'Pipeline', found 'm_Depth 3'."},
        {"components: [ConfigurableJoint: {limit: 3}, Rigidbody]",
         "ConfigurableJoint has no field 'limit'. Did you mean 'm_LinearLimit: {limit: ...}'?"},
        // Classes
        {"components: [Pipelin]",
         "There is no class of components 'Pipelin', and no script in Game/Scripts.cpp. Did you mean 'Pipeline'?"},
        {"components: [CGProgram]",
         "There is no class of components 'CGProgram', and no script in Game/Scripts.cpp. Possible here: "},
        {"components: [Transform, Transform]", "'Well' has more than one Transform. Each further one goes on a child."},
        {"components: [ContentTestLever: {m_Script: Other}]", "'m_Script' follows from the name in front"},
        {"components: Pipeline", "Expected a list: lines that begin with '- '."},
        // References
        {"components: [Pipeline: {m_End: Pmp}]", "'Well' has no object 'Pmp'. Did you mean 'Pump'?"},
        {"components: [Pipeline: {m_End: Well}]", "'Well' has no object 'Well'. Did you mean '.'?"},
        {"components: [Pipeline: {m_End: Pump#3}]", "'Well' has only 1 of the name 'Pump'."},
        {"components: [Pipeline: {m_End: Pump#x}]", "Expected a number from 1 up behind the '#'."},
        {"components: [Pipeline: {m_End: ../..}]", "'..' leads out of the hierarchy."},
        {"components: [Pipeline: {m_End: .:Pipeline}]", "Expected the path of a Transform, found that of a Pipeline."},
        {"components: [Pipeline: {m_End: .:Rigidbody}]",
         "'Well' has no Rigidbody. Possible here: GameObject, Transform, Pipeline"},
        {"components: [Pipeline: {m_End: ''}]", "Expected a path, or '~' for none."},
        {"components: [Pipeline: {m_Archive: Textures/Mut}]",
         "There is no asset 'Textures/Mut'. Did you mean 'Textures/Mud'?"},
        {"components: [Pipeline: {m_Archive: Textures/Mud.png}]",
         "There is no asset 'Textures/Mud.png'. Did you mean 'Textures/Mud'?"},
        {"components: [Pipeline: {m_Archive: Mud}]", "There is no asset 'Mud'. Did you mean 'Textures/Mud'?"},
        {"components: [Pipeline: {m_Archive: Prefabs/Tower}]",
         "'Tower' has no CGProgram. Possible here: GameObject, Transform"},
        {"components: [Pipeline: {m_End: Levels/A/Well}]", "Only a level's own objects can point into it."},
        // Game objects
        {"layers: Water", "A game object has no 'layers'. Did you mean 'layer'?"},
        {"layer: Watr", "There is no layer 'Watr'. Project.yaml adds one by 'TagManager: {User Layer 8: Watr}'. Did "
                        "you mean 'Water'?"},
        {"tag: Finis",
         "There is no tag 'Finis'. Project.yaml adds one by 'TagManager: {tags: [Finis]}'. Did you mean 'Finish'?"},
        {"active: 1", "Expected true or false for 'm_IsActive', found '1'."},
        {"components: [NetworkView: {m_ViewID: {m_ID: 7}}, NetworkView: {m_ViewID: {m_ID: 7}}]",
         "'Well' has the view ID of 'Well'."},
        // Prefabs
        {"prefab: Prefabs/Towr", "There is no prefab 'Prefabs/Towr'. Did you mean 'Prefabs/Tower'?"},
        {"{prefab: Prefabs/Tower, components: [Transform]}", "The prefab has its Transform. Change it with 'set:"},
        {"{prefab: Prefabs/Tower, set: Bell}", "Expected fields with their values"},
        {"{prefab: Prefabs/Tower, set: {m_LocalPosition: 3}}",
         "Expected a component and its field, like 'Wheel:Transform.m_LocalPosition'."},
        {"{prefab: Prefabs/Tower, set: {Bel:Transform.m_LocalPosition: 3}}",
         "'Well' has no object 'Bel'. Did you mean 'Bell'?"},
    };
    for (const auto& [well, message] : cases) {
        WriteText("Levels/A.yaml",
                  "objects:\n  - Well:\n      " + well + "\n" + (well[0] == '{' ? "" : "      children: [Pump]"));
        const std::vector<std::string> messages = Build();
        ASSERT_EQ(messages.size(), 1u) << well << testing::PrintToString(messages);
        EXPECT_THAT(messages[0], testing::StartsWith("Levels/A.yaml:3: " + message));
        EXPECT_EQ(ReadData("mainData"), "") << "Nothing is written";
    }
}

TEST_F(Content, MistakesOutsideOfLevelsAreFound) {
    WriteText("Project.yaml", "BuildSettings: {levels: [Levels/B]}\nTagManger: {}\n");
    WriteText("Levels/A.yaml", "objects: []\n");
    EXPECT_THAT(Build(), ElementsAre("Project.yaml:1: There is no level 'Levels/B'. Did you mean 'Levels/A'?"));
    WriteText("Project.yaml", "BuildSettings: {levels: [Levels/A]}\nTagManger: {}\n");
    EXPECT_THAT(Build(), ElementsAre("Project.yaml:2: There is no manager 'TagManger'. Did you mean 'TagManager'?"));
    WriteText("Project.yaml", "BuildSettings: {levels: [Levels/A, Levels/A]}");
    EXPECT_THAT(Build(), ElementsAre("Project.yaml:1: 'Levels/A' stands here twice."));
    WriteText("Project.yaml", "BuildSettings: {levels: [Levels/A]}\nTagManager: {tags: [Bike, Bike]}");
    EXPECT_THAT(Build(), ElementsAre("Project.yaml:2: Default GameObject Tag: Bike already registered"));
    WriteText("Project.yaml", "BuildSettings: {levels: [Levels/A]}\n"
                              "InputManager: {m_Axes: [{m_Name: Horn, positiveButton: Space, altPositiveButton: ''}]}");
    EXPECT_THAT(Build(), ElementsAre("Project.yaml:2: 'Space' means nothing here. Did you mean 'space'?"));
    WriteText("Project.yaml", "BuildSettings: {levels: [Levels/A]}\nBuildSettings: {}");
    EXPECT_THAT(Build(), ElementsAre("Project.yaml:2: 'BuildSettings' stands here twice."));
    WriteText("Project.yaml", "BuildSettings: {levels: [Levels/A]}");
    WriteText("Levels/A.yaml", "PhysicsManager: {}\nobjects: []");
    EXPECT_THAT(Build(), ElementsAre("Levels/A.yaml:1: 'PhysicsManager' belongs into Project.yaml."));
    WriteText("Levels/A.yaml", "objects: [Well: {prefab: Prefabs/Empty}]");
    WriteText("Prefabs/Empty.yaml", "");
    EXPECT_THAT(Build(), ElementsAre(HasSubstr("Prefabs/Empty.yaml:1: Expected one name")));
    WriteText("Prefabs/Empty.yaml", "Empty: {children: [Inner: {prefab: Prefabs/Empty}]}");
    EXPECT_THAT(Build(), ElementsAre("Prefabs/Empty.yaml:1: The prefab 'Prefabs/Empty' stands within itself."));
    WriteText("Prefabs/Empty.yaml", "Empty");
    WriteText("Textures/Mud.yaml", "CGProgram: {m_Bytes: AAECAw}"); // though nothing uses it
    EXPECT_THAT(Build(), ElementsAre("Textures/Mud.yaml:1: Expected bytes as base64 for 'm_Bytes', found 'AAECAw'."));
    WriteText("Textures/Mud.yaml", "m_Bytes: AAECAw==");
    EXPECT_THAT(Build(), ElementsAre("Textures/Mud.yaml:1: Expected a class in front of its fields: 'Material: "
                                     "{m_Bytes: ...}'."));
    WriteText("Textures/Mud.yaml", "");
    EXPECT_THAT(Build(), ElementsAre(HasSubstr("Textures/Mud.yaml:1: This asset is empty.")));
    WriteText("Level/B.yaml", "");
    EXPECT_THAT(Build(), testing::Contains("Level: This is no folder of Content. Did you mean 'Levels'?"));
}

TEST_F(Content, AShaderThatNoGraphicsCardRunsIsAMistake) {
    const std::string glow = "{ SubShader { Pass {\nBlend SrcColor One } }";
    WriteText("Levels/A.yaml", "objects: []");
    WriteText("Shaders/Screen.shader", "Shader \"Screen\" { SubShader { GrabPass {} Pass { SetTexture [_A] {} "
                                       "SetTexture [_B] {} SetTexture [_C] {} SetTexture [_D] {} } } }");
    WriteText("Shaders/Helped.shader", "Shader \"Helped\" " + glow + " Fallback \"Screen\" }");
    WriteText("Shaders/Quiet.shader", "Shader \"Quiet\" " + glow + " Fallback Off }");
    EXPECT_THAT(Build(), IsEmpty());
    WriteText("Shaders/Glow.shader", "Shader \"Glow\" " + glow + "}");
    WriteText("Shaders/Lost.shader", "Shader \"Lost\" { SubShader { UsePass \"Screen/NONE\" } Fallback \"Glow\" }");
    EXPECT_THAT(Build(), ElementsAre("Shaders/Glow.shader: No graphics card can run this shader.",
                                     "Shaders/Glow.shader:2: 'Blend' can't begin with SrcColor or OneMinusSrcColor",
                                     "Shaders/Lost.shader: No graphics card can run this shader.",
                                     "Shaders/Lost.shader:1: UsePass: there is no pass 'Screen/NONE'"));
}

TEST_F(SharedContent, DamagedTextsAndFilesAreRefusedOrRead) {
    EXPECT_THAT(Build(), IsEmpty());
    const std::string level = ReadData("../Content/Levels/A.yaml"), file = ReadData("mainData");
    const SilentConsole silence;
    for (int i = 0; i < 150; ++i) {
        WriteText("Levels/A.yaml", Damage(level));
        Build("Content", "Damaged");
        std::ofstream(m_Folder / "Data/mainData") << Damage(file);
        try {
            Print("mainData");
        } catch (const std::runtime_error&) {
        }
    }
}

TEST_F(Content, OnlyTheImportedFileSaysWhatIsPacked) {
    WriteText("Levels/A.yaml", "objects: [Crate: {components: [MeshFilter: {m_Mesh: Models/Crate}]}]");
    WriteText("Models/Crate.model", "{box: 2, compressed: true}");
    ASSERT_THAT(Build(), IsEmpty());
    EXPECT_THAT(Print("sharedassets0.assets"), HasSubstr("m_MeshCompression: 1"));
    ExpectPrintedFilesBuildTheSame();
    const MeshFilter& filter = *LoadLevel("mainData")[0]->GetComponent<MeshFilter>();
    SetCurrentDirectory(m_Folder / "Data"); // the mesh is read when it is asked for
    const Checked<Mesh> mesh = filter.GetSharedMesh();
    SetCurrentDirectory("");
    ASSERT_EQ(mesh->GetVertexCount(), 24);
    EXPECT_NEAR(std::abs(mesh->GetVertices()[0].x), 1, 1e-5f);

    WriteText("Models/Crate.yaml", "Mesh: {m_MeshCompression: 0}");
    WriteText("Animations/Lid.clip", "curves: {Lid: {rotation: [0, 0, 30]}}");
    WriteText("Animations/Lid.yaml", "AnimationClip: {m_Compressed: true}");
    EXPECT_THAT(Build(), testing::UnorderedElementsAre(HasSubstr("Crate.yaml:1: 'm_MeshCompression' follows from"),
                                                       HasSubstr("Lid.yaml:1: 'm_Compressed' follows from")));
}
