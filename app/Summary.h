// What a document holds, for people and for scripts.
#pragma once

#include <QByteArray>
#include <QStringList>

class RDocument;

QByteArray summaryAsJson(const RDocument& document, const QStringList& messages);
// colors: the terminal shows them.
QString summaryAsText(const RDocument& document, const QString& title, bool colors);
