/*
 * Expands a printf-style format one conversion at a time, so that object descriptions can stand
 * among ordinary values. The main loop copies the plain text, cuts out each conversion and hands
 * it to Arguments, which takes the matching values from its own copy of the list. An unknown
 * conversion ends the whole job, because the type of its argument, and so the place of the next,
 * can't be known.
 */
#include "WlanCtl/WlanCtlAPI/Logging/FormattedText.h"

#include <cstdio>

#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

template <class T>
std::optional<std::string> printed(const std::string& conversion, T argument) {
  // This first call only measures, so text of any length fits.
  const int length = std::snprintf(nullptr, 0, conversion.c_str(), argument);
  if (length < 0) return std::nullopt;
  std::string text(length, '\0');
  // The extra byte is for the terminator, which lands on the one that the string already keeps
  // after its text.
  std::snprintf(text.data(), text.size() + 1, conversion.c_str(), argument);
  return text;
}

/// Takes the arguments in order, each as the type that its conversion names.
class Arguments {
 public:
  explicit Arguments(va_list arguments) { va_copy(list_, arguments); }
  Arguments(const Arguments&) = delete;
  ~Arguments() { va_end(list_); }

  /// `conversion` reaches from the percent sign to the letter.
  std::optional<std::string> convert(std::string conversion) {
    // Each star takes an int ahead of the value itself. With 2, "%.*s" becomes "%.2s"; a width of
    // -5 turns "%*d" into "%-5d", which aligns left.
    for (auto star = conversion.find('*'); star != std::string::npos; star = conversion.find('*')) {
      const auto number = next<int>();
      if (number < 0 && conversion[star - 1] == '.') {
        conversion.erase(star - 1, 2);  // A negative precision counts as none.
      } else {
        conversion.replace(star, 1, std::to_string(number));
      }
    }
    // Searching the whole conversion works because no flag, digit or length letter is also a
    // conversion letter.
    const auto has = [&](const char* letters) { return conversion.find_first_of(letters) != std::string::npos; };
    if (conversion == "%%") return "%";
    if (has("@")) return describe(next<MorvaneValueRef>());
    if (has("s")) return printed(conversion, next<const char*>());
    if (has("p")) return printed(conversion, next<const void*>());
    if (has("aAeEfFgG"))
      return has("L") ? printed(conversion, next<long double>()) : printed(conversion, next<double>());
    if (has("cdiouxX")) return has("lqjzt") ? printed(conversion, next<long long>()) : printed(conversion, next<int>());
    return std::nullopt;
  }

 private:
  static std::string describe(MorvaneValueRef value) {
    return value != nullptr ? platform::valueOf(value)->description() : "(null)";
  }

  template <class T>
  T next() {
    return va_arg(list_, T);
  }

  va_list list_;
};

}  // namespace

std::optional<std::string> formattedText(std::string_view format, va_list arguments) {
  Arguments rest{arguments};
  std::string text;
  for (auto start = format.find('%'); start != std::string_view::npos; start = format.find('%')) {
    const auto letter = format.find_first_not_of("-+ #0123456789.*hlqjztL", start + 1);
    if (letter == std::string_view::npos) return std::nullopt;
    const auto converted = rest.convert(std::string{format.substr(start, letter + 1 - start)});
    if (!converted) return std::nullopt;
    text.append(format.substr(0, start)).append(*converted);
    // Dropping what was handled means that inserted text is not scanned for percent signs.
    format.remove_prefix(letter + 1);
  }
  return text.append(format);
}

}  // namespace wlanctl
