/*
 * Checks the tree of links that is attached to an element as extended attributes. The link calls
 * address top-level nodes by index from 0, while the stored nodes carry ids from 1 with a root in
 * front. The helpers build small trees of URLs and folders, and names() reads the stored form back
 * through OdDgLinkTree, so the tests see the numbering as well as the content. The last case reads
 * links from a sample design.
 */
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/elements/OdDgLinkNodeElementPE.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/xattributes/OdDgLinkTree.h"
#include "tests/support/newDesign.h"
#include "tests/support/samples.h"

namespace {

struct ElementLinks : NewDesign {
  OdDgElementPtr line = OdDgLine3d::createObject();
  OdSmartPtr<OdDgLinkNodeElementPE> links = OdDgLinkNodeElementPE::cast(line);

  static SharedLinkNode url(const char* name) {
    const auto node = std::make_shared<OdDgURLLinkNode>();
    node->setName(name);
    return node;
  }
  static SharedLinkNode folder(const char* name, const std::vector<SharedLinkNode>& children) {
    const auto node = std::make_shared<OdDgFolderLinkNode>(name);
    for (const SharedLinkNode& child : children) node->addChild(child);
    return node;
  }
  // In the order of their ids.
  std::string names() const {
    const OdDgLinkTree tree(*line);
    QStringList all;
    // Ids run from 1 without gaps, so the first one that isn't found ends the list.
    for (uint32_t id = 1; tree.find(id); ++id) all << tree.find(id)->getLinkNode()->getName();
    return all.join(',').toStdString();
  }
};

TEST_F(ElementLinks, AreNumberedDepthFirstBelowAHiddenRoot) {
  EXPECT_EQ(links->addLinkNode(line, folder("f", {url("a"), url("b")})), eOk);
  EXPECT_EQ(links->addLinkNode(line, url("c")), eOk);
  // The ids are root 1, f 2, a 3, b 4, c 5; a folder's children come before its next sibling.
  EXPECT_EQ(names(), "Root Folder,f,a,b,c");
  // Counts the top level alone, here f and c.
  EXPECT_EQ(links->getLinkNodeCount(line), 2u);
  EXPECT_EQ(links->setLinkNode(line, 0, folder("g", {url("d")})), eOk);
  // Replacing a folder renumbers what follows: c moves from 5 to 4.
  EXPECT_EQ(names(), "Root Folder,g,d,c");

  EXPECT_EQ(links->setLinkNode(line, 0, nullptr), eNullObjectPointer);
  // Two top-level nodes have the indexes 0 and 1.
  EXPECT_EQ(links->removeLinkNode(line, 2), eInvalidIndex);
  EXPECT_EQ(links->removeLinkNode(line, 0), eOk);
  EXPECT_EQ(names(), "Root Folder,c");
  EXPECT_EQ(links->removeLinkNode(line, 0), eOk);
  // Removing the last link also removes the hidden root, so no attribute stays behind.
  EXPECT_TRUE(line->getAllXAttributes().empty());
}

TEST_F(ElementLinks, AFolderThatLeadsBackToTheRootEndsThere) {
  links->addLinkNode(line, folder("f", {url("a")}));
  // Copies the stored node with id 2, the folder f, and gives it the root, itself and its own
  // child as children. Reading must neither run in circles nor list "a" twice.
  const auto looped = odNew<OdDgDgnLinkNodeXAttribute>(*OdDgLinkTree(*line).find(2));
  for (uint32_t id : {1, 2, 3}) looped->addChildId(id);
  line->replaceXAttribute(looped);
  SharedLinkNode node;
  ASSERT_EQ(links->getLinkNode(line, 0, node), eOk);
  EXPECT_EQ(static_cast<OdDgFolderLinkNode&>(*node).getChildCount(), 1u);
}

TEST_F(ElementLinks, OfARealDesignAreRead) {
  REQUIRE_SAMPLE(path, "dgn/links.dgn");
  const auto design = OdDgDatabase::createObject();
  design->readFile(path);
  int found = 0;
  design->getModelTable()->forEach(kOdDgForRead, [&](OdDgModel& model) {
    model.forEachElement(kOdDgForRead, [&](OdDgElement& e) {
      SharedLinkNode node;
      // The first index without a link gives another status and ends the loop.
      for (size_t i = 0; links->getLinkNode(&e, i, node) == eOk; ++i)
        found += node && !node->getName().isEmpty();
    });
  });
  EXPECT_GT(found, 0);
}

}  // namespace
