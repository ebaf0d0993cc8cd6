/*
 * Checks the tree that layer names form through the separator " ... ". Its blanks count: "A...B"
 * is a name of its own and no child of "A".
 */
#include "proxies/RDwgLayerProxy.h"

#include <gmock/gmock.h>

#include "host/document/RDocument.h"
#include "host/document/RTransaction.h"

TEST(LayerProxy, namesFormATree) {
  RDocument document;
  RTransaction transaction(document);
  for (const char* name : {"A", "A ... B", "a ... c", "A ... B ... C", "AB", "A...B"})
    transaction.addObject(QSharedPointer<RObject>(new RLayer(&document, name)));
  RDwgLayerProxy proxy;
  // The search ignores case, so "a ... c" belongs to "A".
  EXPECT_THAT(proxy.getChildLayerNames(document, "A", false),
              testing::UnorderedElementsAre("A ... B", "a ... c"));
  EXPECT_THAT(proxy.getChildLayerNames(document, "A", true),
              testing::UnorderedElementsAre("A ... B", "a ... c", "A ... B ... C"));
  EXPECT_TRUE(proxy.hasChildLayers(document, "a ... b"));
  EXPECT_FALSE(proxy.hasChildLayers(document, "AB"));
  EXPECT_TRUE(proxy.isChildLayerOf("A ... B ... C", "A"));
  // Unlike the search, this comparison of two names minds the case.
  EXPECT_FALSE(proxy.isChildLayerOf("a ... c", "A"));
  EXPECT_EQ(proxy.getParentLayerName("A ... B ... C"), "A ... B");
  EXPECT_EQ(proxy.getParentLayerName("A"), "");
  EXPECT_EQ(proxy.getShortLayerName("A ... B ... C"), "C");
  EXPECT_EQ(proxy.getShortLayerName("A ... "), "");
  // Two separators in a row leave an empty name between them, which is kept.
  EXPECT_EQ(proxy.getLayerNameHierarchy("A ...  ... B"), QStringList({"A", "", "B"}));
}
