#pragma once

#include <cstdint>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

/** A place in a header that the tool cannot read, with the reason. */
struct FReadError : std::runtime_error
{
	FReadError(uint32_t InLine, const std::string& Reason)
		: std::runtime_error(Reason)
		, Line(InLine)
	{}

	uint32_t Line;
};

enum class ETokenKind : uint8_t
{
	Identifier,
	Number,
	String,
	Character,
	Symbol,
	End
};

/** A piece of C++ that the preprocessor would pass on. Symbols are single characters, except "::". */
struct FToken
{
	ETokenKind Kind = ETokenKind::End;
	uint32_t Line = 0;
	std::string_view Text; // in the header's text; literals with their quotes

	bool Is(std::string_view Expected) const { return Kind != ETokenKind::String && Text == Expected; }
	bool IsIdentifier() const { return Kind == ETokenKind::Identifier; }
};

struct FInclude
{
	std::string_view Path;
	uint32_t Line;
};

/** What conditions may ask for. Markup under a condition that needs another name is an error. */
using FDefines = std::map<std::string, long, std::less<>>;

struct FTokens
{
	std::vector<FToken> Tokens; // ends with an End token
	std::vector<FInclude> Includes;
	bool HasMarkup = false;
};

/** True for the macros that the tool reads: UCLASS, UPROPERTY, GENERATED_BODY, DECLARE_DYNAMIC_... */
bool IsMarkup(std::string_view Word);

/** Cuts a header into tokens and follows its conditions. Text must outlive the result. */
FTokens Tokenize(std::string_view Text, const FDefines& Defines);
