#include "Tools/FieldList.h"

#include "Tools/TextNode.h"

#include <gmock/gmock.h>

using namespace Nuvak;

using testing::HasSubstr;

TEST(FieldList, ShowsDefaultsAndWhatElseAFieldMayHold) {
    const std::string fields = ListFields(*ClassLayouts().Find("TextMesh"));
    EXPECT_THAT(fields, HasSubstr("\n  m_Alignment: Left # one of Left, Center, Right\n"));
    EXPECT_THAT(fields, HasSubstr("\n  m_Font: ~ # the path of a Font\n"));
    EXPECT_THAT(fields, Not(HasSubstr("m_GameObject")));
}

TEST(FieldList, IsATextThatContentCouldHold) {
    ClassLayouts layouts;
    for (const std::string& name : ListClassNames("Object")) {
        ContentErrors errors;
        const TextNode text = ParseText(ListFields(*layouts.Find(name)), name, errors);
        EXPECT_THAT(errors.GetMessages(), testing::IsEmpty());
        EXPECT_TRUE(text.Find(name)) << name;
    }
}
