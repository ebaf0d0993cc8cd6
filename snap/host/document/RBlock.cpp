#include "host/document/RBlock.h"

const QString RBlock::modelSpaceName = QStringLiteral("*Model_Space");
