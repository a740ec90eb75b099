#pragma once

#include <algorithm>

#include "Specifiers.h"
#include "Types.h"

/** Walks over the tokens of one header, and reads what occurs in many places: specifiers and types. */
class FTokenReader
{
protected:
	explicit FTokenReader(const std::vector<FToken>& InTokens)
		: Tokens(InTokens)
	{}

	const std::vector<FToken>& Tokens;
	size_t At = 0;

	// ---- Tokens ----
	const FToken& Peek(size_t Offset = 0) const { return Tokens[std::min(At + Offset, Tokens.size() - 1)]; }
	bool IsAt(std::string_view Text) const { return Peek().Is(Text); }
	bool IsEnd() const { return Peek().Kind == ETokenKind::End; }
	[[noreturn]] void Fail(const std::string& Reason) const { throw FReadError(Peek().Line, Reason); }
	std::string Here() const { return IsEnd() ? "the end of the file" : "'" + std::string(Peek().Text) + "'"; }
	const FToken& Take();
	bool TakeIf(std::string_view Text);
	void Expect(std::string_view Text, const char* Where);
	std::string ExpectName(const char* What);
	/** Skips what stands between a bracket and its partner. Markup in there would be lost, so it is an error. */
	void SkipBrackets();
	/** The source text of tokens, with blanks only where words would grow together. */
	std::string Join(size_t First, size_t Last) const;

	// ---- Specifiers ----
	/** What stands between the quotes of neighbouring literals, still escaped. */
	static void AppendLiteral(std::string& Result, std::string_view Literal);
	static std::string Escape(std::string_view Text);
	/** A value up to the next comma or bracket: literals, or words and signs as they stand. */
	std::string SpecifierValue();
	void MetaList(FMetaList& Meta);
	FSpecifiers Specifiers();
	/** Attributes and macros that may stand in front of a declaration or a name and mean nothing here. */
	void SkipDecorations();

	// ---- Types ----
	FTypeRef Type();
	FTypeRef TemplateArgument();
};
