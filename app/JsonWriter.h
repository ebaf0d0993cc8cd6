/*
 * Appends JSON to one byte buffer, with first_ as the only state: it is true where the next item
 * takes no comma. Nesting isn't checked, so callers have to pair begin and end and follow each key
 * with one value.
 */
#pragma once

#include <QByteArray>
#include <QString>
#include <charconv>
#include <cmath>

#include "host/shapes/RVector.h"

// Writes JSON as it comes, in the order of the calls. Commas put themselves.
class JsonWriter {
 public:
  JsonWriter& begin(char bracket) {
    comma();
    text_ += bracket;
    first_ = true;
    return *this;
  }
  JsonWriter& end(char bracket) {
    text_ += bracket;
    // The closed bracket was itself an item, so what follows it needs a comma.
    first_ = false;
    return *this;
  }
  JsonWriter& key(const char* name) {
    comma();
    // Names go in as they are, so they must hold nothing that JSON would escape.
    text_ += '"';
    text_ += name;
    text_ += "\":";
    first_ = true;  // no comma before the value
    return *this;
  }
  JsonWriter& value(double number) {
    comma();
    // JSON has no NaN or infinity.
    if (!std::isfinite(number)) return raw("null");
    char digits[32];
    // The shortest digits that read back as the same number, whatever the locale.
    const auto end = std::to_chars(digits, digits + sizeof digits, number).ptr;
    text_.append(digits, int(end - digits));
    return *this;
  }
  JsonWriter& value(int number) {
    comma();
    return raw(QByteArray::number(number));
  }
  JsonWriter& value(bool on) {
    comma();
    return raw(on ? "true" : "false");
  }
  JsonWriter& value(const QString& text) {
    comma();
    text_ += '"';
    for (const char c : text.toUtf8()) {
      if (c == '"' || c == '\\') {
        text_ += '\\';
        text_ += c;
      } else if (uchar(c) < 0x20) {
        text_ += "\\u00";
        text_ += QByteArray::number(c, 16).rightJustified(2, '0');
      } else {
        text_ += c;
      }
    }
    text_ += '"';
    return *this;
  }
  JsonWriter& value(const RVector& v) {
    begin('[').value(v.x).value(v.y).value(v.z);
    return end(']');
  }
  template <class Value>
  JsonWriter& value(const QList<Value>& list) {
    begin('[');
    for (const Value& item : list) value(item);
    return end(']');
  }
  JsonWriter& null() {
    comma();
    return raw("null");
  }
  template <class Value>
  JsonWriter& put(const char* name, const Value& v) {
    return key(name).value(v);
  }

  QByteArray take() {
    QByteArray text;
    text.swap(text_);
    // Lets the writer be used again, with no comma in front of the next text.
    first_ = true;
    return text;
  }

 private:
  void comma() {
    if (!first_) text_ += ',';
    first_ = false;
  }
  JsonWriter& raw(const QByteArray& text) {
    text_ += text;
    return *this;
  }

  QByteArray text_;
  bool first_ = true;
};
