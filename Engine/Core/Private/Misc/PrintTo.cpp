/*
 * Writes strings, names and texts to a stream as UTF-8 in quotes; the other overloads end up in
 * the one for string views.
 */
#include "Containers/StringConv.h"
#include "Internationalization/Text.h"

#include <ostream>

void PrintTo(const FStringView& Text, std::ostream* Out) { *Out << '"' << FTCHARToUTF8(Text).Get() << '"'; }

void PrintTo(const FString& Text, std::ostream* Out) { PrintTo(FStringView(Text), Out); }

void PrintTo(const FName& Name, std::ostream* Out) { PrintTo(Name.ToString(), Out); }

void PrintTo(const FText& Text, std::ostream* Out) { PrintTo(Text.ToString(), Out); }
