#include "Runtime/BaseClasses/Transform.h"

#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/ImplementClass.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>

namespace {

/// A few trees of transforms that end with the test.
class TransformTest : public testing::Test {
protected:
    ~TransformTest() override {
        for (const int root : m_Created) DestroyObjectImmediate(Object::LookUpInstanceID(root));
    }

    Transform& Create(std::string_view name = "Object", Transform* father = nullptr) {
        auto& transform = *CreateGameObjectWithComponents(name).GetComponent<Transform>();
        m_Created.push_back(transform.GetGameObject()->GetInstanceID());
        transform.SetParent(father, false);
        return transform;
    }

    float Random(float from, float to) { return std::uniform_real_distribution(from, to)(m_Random); }
    Vector3f RandomVector(float size) { return {Random(-size, size), Random(-size, size), Random(-size, size)}; }
    Quaternionf RandomRotation() { return EulerToQuaternion(RandomVector(3)); }

    std::minstd_rand m_Random{5};

private:
    std::vector<int> m_Created;
};

/// The largest difference of two points or directions, relative to their size.
float Difference(const Vector3f& a, const Vector3f& b) { return Distance(a, b) / std::max(1.0f, b.Length()); }

/// Rotations that differ by their sign are the same.
float Difference(const Quaternionf& a, const Quaternionf& b) { return 1 - std::abs(Dot(a, b)); }

Matrix4x4f MultiplyUp(const Transform& transform) {
    const Matrix4x4f local =
        Matrix4x4f().SetTRS(transform.GetLocalPosition(), transform.GetLocalRotation(), transform.GetLocalScale());
    return transform.GetParent() ? MultiplyUp(*transform.GetParent()) * local : local;
}

} // namespace

TEST_F(TransformTest, WorldPosesEqualMatrixProducts) {
    std::vector<Transform*> transforms = {&Create()};
    for (int i = 0; i < 300; ++i) {
        // Mostly below the last one, so that some chains become long.
        Transform* father = m_Random() % 4 ? transforms.back() : transforms[m_Random() % transforms.size()];
        Transform& transform = Create("Object", father);
        const float mirror = m_Random() % 5 ? 1.0f : -1.0f;
        const Vector3f scale =
            m_Random() % 2 ? Vector3f::kOne : Vector3f{Random(0.8f, 1.2f), mirror, Random(0.8f, 1.2f)};
        transform.SetLocalTRS(RandomVector(3), RandomRotation(), scale);
        transforms.push_back(&transform);
    }
    for (int round = 0; round < 50; ++round) {
        transforms[m_Random() % transforms.size()]->SetLocalPosition(RandomVector(5));
        for (const Transform* transform : transforms) {
            const Matrix4x4f expected = MultiplyUp(*transform);
            ASSERT_LT(Difference(transform->GetPosition(), expected.GetTranslation()), 1e-3f);
            ASSERT_LT(Difference(transform->GetLocalToWorldMatrix().GetTranslation(), expected.GetTranslation()),
                      1e-3f);
            for (int axis = 0; axis < 3; ++axis)
                ASSERT_LT(Difference(transform->GetLocalToWorldMatrix().GetColumn(axis), expected.GetColumn(axis)),
                          1e-3f);
        }
    }
}

TEST_F(TransformTest, PointsGoToTheWorldAndBack) {
    Transform& father = Create();
    Transform& child = Create("Child", &father);
    father.SetLocalTRS({0, 0, 0}, EulerToQuaternion({0, kPi / 2, 0}), {2, 2, 2});
    child.SetLocalPosition({1, 0, 0});
    EXPECT_LT(Difference(child.GetPosition(), {0, 0, -2}), 1e-5f);

    const Vector3f point = child.TransformPoint({1, 2, 3});
    EXPECT_LT(Difference(child.InverseTransformPoint(point), {1, 2, 3}), 1e-5f);
    EXPECT_LT(Difference(TransformPoint3x4(child.GetWorldToLocalMatrix(), point), {1, 2, 3}), 1e-5f);

    father.SetLocalScale({2, 0, 2});
    EXPECT_EQ(father.InverseTransformPoint({1, 1, 1}).y, 0) << "a flat father doesn't answer with infinity";
}

TEST_F(TransformTest, ReparentingKeepsTheWorldPose) {
    for (int round = 0; round < 200; ++round) {
        const bool isUneven = round % 4 == 0;
        Transform& grandfather = Create();
        Transform& father = Create("Father", &grandfather);
        Transform& child = Create();
        for (Transform* transform : {&grandfather, &father, &child}) {
            const float size = Random(0.5f, 2);
            transform->SetLocalTRS(RandomVector(9), RandomRotation(), {size, isUneven ? -size / 2 : size, size});
        }
        const Vector3f position = child.GetPosition(), scale = child.GetLossyScale();
        const Quaternionf rotation = child.GetRotation();
        for (Transform* next : {&father, &grandfather, static_cast<Transform*>(nullptr)}) {
            ASSERT_TRUE(child.SetParent(next));
            ASSERT_LT(Difference(child.GetPosition(), position), 1e-4f);
            ASSERT_LT(Difference(child.GetRotation(), rotation), 1e-4f);
            if (!isUneven) {
                ASSERT_LT(Difference(child.GetLossyScale(), scale), 1e-4f);
            }
        }
    }
}

TEST_F(TransformTest, BelowAFlatFatherNothingHasASize) {
    for (int round = 0; round < 50; ++round) {
        Transform &father = Create(), &child = Create();
        father.SetLocalTRS({}, RandomRotation(), {1, 0, 1});
        child.SetLocalRotation(RandomRotation());
        child.SetParent(&father);
        ASSERT_EQ(child.GetLocalScale(), Vector3f::kZero);
    }
}

TEST_F(TransformTest, ScaleIsRightWhileKeptMatricesLagBehind) {
    Transform& body = Create();
    Transform& shape = Create("Shape", &body);
    shape.SetLocalScale({1, 2, 3});
    shape.GetLocalToWorldMatrix();
    body.SetPositionAndRotationQuiet({5, 0, 0}, RandomRotation());
    EXPECT_LT(Difference(shape.GetLossyScale(), {1, 2, 3}), 1e-5f);
    shape.SetParent(nullptr);
    EXPECT_LT(Difference(shape.GetLocalScale(), {1, 2, 3}), 1e-5f);
}

TEST_F(TransformTest, TurnsAsScriptsAsk) {
    Transform& father = Create();
    Transform& eye = Create("Eye", &father);
    father.SetLocalRotation(RandomRotation());
    eye.SetEulerAngles({0, 90, 0});
    EXPECT_LT(Difference(eye.GetForward(), Vector3f::kRight), 1e-5f);
    eye.Rotate({-30, 0, 0}); // about its own x axis, so it looks up
    EXPECT_NEAR(eye.GetForward().y, 0.5f, 1e-5f);
    EXPECT_LT(Difference(eye.GetEulerAngles(), {330, 90, 0}), 1e-5f);

    Transform& target = Create();
    target.SetPosition({0, 0, -7});
    eye.LookAt(target);
    target.SetPosition({0, 7, 0});
    eye.LookAt(target); // straight above says no rotation
    EXPECT_LT(Difference(eye.GetForward(), -Vector3f::kForward), 1e-5f);
    EXPECT_LT(Difference(eye.GetUp(), Vector3f::kUp), 1e-5f);
}

namespace {

/// Listens to the changes of its transform, under the name of a class that the player doesn't register.
class Pipeline : public Component {
    DECLARE_CLASS(Pipeline, Component)
public:
    static void InitializeClass() { RegisterMessage<Pipeline, "OnTransformChanged", &Pipeline::TransformChanged>(); }
    void TransformChanged(int change) { heard.push_back(change); }

    std::vector<int> heard;
};
template <class TransferFunction> void Pipeline::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }
IMPLEMENT_CLASS(Pipeline)

} // namespace

TEST_F(TransformTest, ComponentsHearOfChangesAboveThem) {
    RegisterClass<Pipeline>();
    Pipeline::InitializeClass();
    FinishMessageRegistration();

    Transform& root = Create();
    Transform& middle = Create("Middle", &root);
    Transform& leaf = Create("Leaf", &middle);
    root.SetLocalPosition({1, 0, 0}); // nobody listens yet
    Pipeline& listener = *AddComponent<Pipeline>(*leaf.GetGameObject());
    listener.heard.clear();

    root.SetLocalPosition({2, 0, 0});
    root.SetLocalRotation(Quaternionf::kIdentity);
    middle.SetLocalScale({2, 2, 2});
    leaf.SetLocalPosition({1, 0, 0});
    EXPECT_THAT(listener.heard, testing::ElementsAre(1, 3, 11, 1));

    listener.heard.clear();
    Transform& other = Create();
    other.SetLocalPosition({1, 0, 0});
    middle.SetParent(&other, false);
    other.SetLocalPosition({3, 0, 0});
    EXPECT_THAT(listener.heard, testing::ElementsAre(43, 1));

    // An inactive object's listeners hear too, and one that is added to it counts from then on.
    Transform& sleeper = Create("Sleeper", &root);
    sleeper.GetGameObject()->Deactivate(kDeactivateByCode);
    root.SetLocalPosition({4, 0, 0});
    Pipeline& late = *AddComponent<Pipeline>(*sleeper.GetGameObject());
    late.heard.clear();
    root.SetLocalPosition({5, 0, 0});
    EXPECT_THAT(late.heard, testing::ElementsAre(1));
}

TEST_F(TransformTest, RefusesToBecomeItsOwnDescendant) {
    Transform& father = Create();
    Transform& child = Create("Child", &father);
    EXPECT_FALSE(father.SetParent(&father));
    EXPECT_FALSE(father.SetParent(&child));
    EXPECT_EQ(father.GetParent(), nullptr);
    EXPECT_EQ(child.GetParent(), &father);
}

TEST_F(TransformTest, ScaleTypesOfChains) {
    Transform& father = Create();
    Transform& child = Create("Child", &father);
    struct Case {
        Vector3f father, child;
        int type;
    };
    for (const auto& [fatherScale, childScale, type] :
         {Case{{1, 1, 1.00005f}, {1, 1, 1}, ScaleTypeUnit},
          Case{{2, 2, 2}, {1, 1, 1}, ScaleTypeUnit | ScaleTypeUniform}, Case{{1, 2, 3}, {2, 2, 2}, ScaleTypeNonUniform},
          Case{{-1, -1, -1}, {2, 2, 2}, ScaleTypeNonUniform | ScaleTypeNegative},
          Case{{-1, 1, 1}, {1, -1, 1}, ScaleTypeNonUniform}}) {
        father.SetLocalScale(fatherScale);
        child.SetLocalScale(childScale);
        EXPECT_EQ(child.GetWorldScaleType(), type) << fatherScale.x << " " << fatherScale.y << " " << fatherScale.z;
    }
}

TEST_F(TransformTest, FindsDescendantsByPath) {
    Transform& root = Create("TransformTestRoot");
    Transform& first = Create("a", &root);
    Transform& second = Create("a", &root);
    Transform& hidden = Create("b", &second);
    Transform& c = Create("c", &first);
    EXPECT_EQ(root.Find("a"), &first);
    EXPECT_EQ(root.Find("a/c"), &c);
    EXPECT_EQ(root.Find("a/b"), nullptr) << "only the first child of a name counts";
    EXPECT_EQ(second.Find("b"), &hidden);
    EXPECT_EQ(c.Find("../.."), &root);
    EXPECT_EQ(root.Find(".."), nullptr);
    EXPECT_EQ(c.Find("/TransformTestRoot/a/c"), &c);
    EXPECT_EQ(FindTransformByAbsolutePath("c"), &c);
    EXPECT_EQ(FindTransformByAbsolutePath("/c"), nullptr) << "not a root";
    EXPECT_EQ(FindTransformByAbsolutePath("/"), nullptr);
}

TEST_F(TransformTest, ConsistencyCheckRepairsWhatFilesHaveWrong) {
    const ReportedMessages reported;
    Transform& transform = Create();
    transform.SetLocalTRS({NAN, 1, INFINITY}, {0, 0, 0, 0}, {1, NAN, 1});
    transform.CheckConsistency();
    EXPECT_EQ(transform.GetLocalPosition(), (Vector3f{0, 1, 0}));
    EXPECT_EQ(transform.GetLocalRotation(), Quaternionf::kIdentity);
    EXPECT_EQ(transform.GetLocalScale(), (Vector3f{1, 0, 1}));
    EXPECT_THAT(reported.messages, testing::IsEmpty());
}
