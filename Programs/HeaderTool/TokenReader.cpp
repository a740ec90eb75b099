/*
 * Walks the token list of a header with one cursor, At, and builds specifiers and type references
 * by recursive descent. The small token helpers move the cursor; the readers above them are made
 * of those helpers and leave the cursor just behind what they have read. A mismatch throws
 * FReadError with the line of the token at the cursor, or of the bracket or markup concerned, so a
 * caller gets a complete result or none.
 */
#include "TokenReader.h"

// ---- Tokens ----

const FToken& FTokenReader::Take()
{
	// The reference points into Tokens, so it outlives the step of the cursor. At the end token
	// the cursor stays put, and taking again returns that same token.
	const FToken& Token = Peek();
	At += !IsEnd();
	return Token;
}

bool FTokenReader::TakeIf(std::string_view Text)
{
	const bool IsThere = IsAt(Text);
	At += IsThere;
	return IsThere;
}

void FTokenReader::Expect(std::string_view Text, const char* Where)
{
	if (!TakeIf(Text))
	{
		Fail("expected '" + std::string(Text) + "' " + Where + ", found " + Here());
	}
}

std::string FTokenReader::ExpectName(const char* What)
{
	if (!Peek().IsIdentifier())
	{
		Fail("expected " + std::string(What) + ", found " + Here());
	}
	return std::string(Take().Text);
}

void FTokenReader::SkipBrackets()
{
	const FToken& First = Take();
	const std::string_view Open = First.Text;
	// The cursor must stand on an opening bracket: whatever is not '(' or '[' is taken for '{'.
	// Depth counts brackets of this one kind, so for "(a[b](c))" it runs 1, 2, 1, 0 and ignores
	// the square ones.
	const std::string_view Close = Open == "(" ? ")" : Open == "[" ? "]" : "}";
	for (int Depth = 1; Depth > 0;)
	{
		if (IsEnd())
		{
			throw FReadError(First.Line, "this '" + std::string(Open) + "' has no partner");
		}
		const FToken& Token = Take();
		if (Token.Kind == ETokenKind::Symbol)
		{
			Depth += Token.Text == Open ? 1 : Token.Text == Close ? -1 : 0;
		}
		else if (Token.IsIdentifier() && IsMarkup(Token.Text) && !Token.Text.starts_with("DECLARE_DYNAMIC_"))
		{
			throw FReadError(Token.Line, std::string(Token.Text) + " inside something that is not marked itself");
		}
	}
}

std::string FTokenReader::Join(size_t First, size_t Last) const
{
	std::string Result;
	for (size_t Index = First; Index < Last; ++Index)
	{
		const FToken& Token = Tokens[Index];
		const bool IsWord = Token.Kind != ETokenKind::Symbol;
		// Two neighbours that are both no symbols need the blank: const, int32, *, X becomes
		// "const int32*X".
		if (IsWord && Index > First && Tokens[Index - 1].Kind != ETokenKind::Symbol)
		{
			Result += ' ';
		}
		Result += Token.Text;
	}
	return Result;
}

// ---- Specifiers ----

void FTokenReader::AppendLiteral(std::string& Result, std::string_view Literal)
{
	// Skips a prefix in front of the first quote. For L"ab", five characters, Start is 2 and 5 - 2
	// - 1 = 2 characters are copied.
	const size_t Start = Literal.find('"') + 1;
	Result += Literal.substr(Start, Literal.size() - Start - 1);
}

std::string FTokenReader::Escape(std::string_view Text)
{
	std::string Result;
	for (const char C : Text)
	{
		Result += C == '"' || C == '\\' ? std::string("\\") + C : std::string(1, C);
	}
	return Result;
}

std::string FTokenReader::SpecifierValue()
{
	std::string Result;
	// Start is the first token that Result does not hold yet. Words are escaped when they are
	// flushed; the inside of a literal is escaped already and goes in as it is, or its backslashes
	// would double.
	size_t Start = At;
	while (!IsEnd() && !IsAt(",") && !IsAt(")"))
	{
		if (Peek().Kind == ETokenKind::String)
		{
			Result += Escape(Join(Start, At));
			AppendLiteral(Result, Take().Text);
			Start = At;
		}
		else if (IsAt("("))
		{
			// Skipping the whole bracket keeps its commas from ending the value: (X=1,Y=2) stays
			// one value.
			SkipBrackets();
		}
		else
		{
			Take();
		}
	}
	return Result + Escape(Join(Start, At));
}

void FTokenReader::MetaList(FMetaList& Meta)
{
	Expect("(", "after 'meta='");
	while (!TakeIf(")"))
	{
		std::string Key = Peek().Kind == ETokenKind::String ? "" : ExpectName("a metadata key");
		// ExpectName throws rather than return nothing, so an empty key means that a literal still
		// waits at the cursor.
		if (Key.empty())
		{
			AppendLiteral(Key, Take().Text);
		}
		// Both signs end up as a dot: A-B and A.B give the same key "A.B".
		while (TakeIf(".") || TakeIf("-"))
		{
			Key += "." + ExpectName("the rest of the key");
		}
		Meta.emplace_back(Key, TakeIf("=") ? SpecifierValue() : "true");
		// A comma directly before the closing bracket is accepted, since the loop then finds ')'
		// at once.
		if (!TakeIf(",") && !IsAt(")"))
		{
			Fail("expected ',' or ')' in the metadata, found " + Here());
		}
	}
}

FSpecifiers FTokenReader::Specifiers()
{
	FSpecifiers Result;
	Expect("(", "after the markup");
	while (!TakeIf(")"))
	{
		FSpecifier Specifier;
		Specifier.Line = Peek().Line;
		Specifier.Name = ExpectName("a specifier");
		// Metadata goes to Result.Meta and leaves no entry in List. Several meta blocks in one
		// markup add up.
		if (Specifier.Name == "meta" || Specifier.Name == "Meta" || Specifier.Name == "META")
		{
			Expect("=", "after 'meta'");
			MetaList(Result.Meta);
		}
		else
		{
			if (TakeIf("="))
			{
				Specifier.HasValue = true;
				// X=(A,B) gives two values and X=A one; X=() leaves Values empty with HasValue
				// set, which tells it from a bare X.
				if (TakeIf("("))
				{
					while (!TakeIf(")"))
					{
						Specifier.Values.push_back(SpecifierValue());
						if (!TakeIf(",") && !IsAt(")"))
						{
							Fail("expected ',' or ')' in the list, found " + Here());
						}
					}
				}
				else
				{
					Specifier.Values.push_back(SpecifierValue());
				}
			}
			Result.List.push_back(std::move(Specifier));
		}
		if (!TakeIf(",") && !IsAt(")"))
		{
			Fail("expected ',' or ')' between specifiers, found " + Here());
		}
	}
	return Result;
}

void FTokenReader::SkipDecorations()
{
	while (true)
	{
		const std::string_view Word = Peek().Text;
		// SkipBrackets counts the second '[' too, so it stops behind the outer ']' of the
		// attribute.
		if (IsAt("[") && Peek(1).Is("["))
		{
			SkipBrackets();
		}
		else if (Peek().IsIdentifier()
			&& (Word.ends_with("_API") || Word == "FORCEINLINE" || Word == "FORCENOINLINE" || Word == "FORCEINLINE_DEBUGGABLE" || Word == "inline"
				|| Word == "constexpr" || Word == "explicit" || Word == "mutable" || Word == "UE_NODISCARD" || Word == "extern"))
		{
			Take();
		}
		else if (Peek().IsIdentifier()
			&& (Word.starts_with("UE_DEPRECATED") || Word == "alignas" || Word == "DEPRECATED" || Word == "MS_ALIGN" || Word == "GCC_ALIGN"
				|| Word == "__attribute__" || Word == "UE_REQUIRES" || Word == "UE_NO_UNIQUE_ADDRESS"))
		{
			Take();
			if (IsAt("("))
			{
				SkipBrackets();
			}
		}
		else
		{
			return;
		}
	}
}

// ---- Types ----

FTypeRef FTokenReader::Type()
{
	FTypeRef Result;
	SkipDecorations();
	Result.Line = Peek().Line;
	while (TakeIf("const") || TakeIf("volatile"))
	{
		Result.IsConst = true;
	}
	if (IsAt("class") || IsAt("struct") || IsAt("enum") || IsAt("typename"))
	{
		const std::string_view Keyword = Take().Text;
		Result.Keyword = Keyword == "typename" ? "" : std::string(Keyword);
	}
	TakeIf("::");
	Result.Name = ExpectName("a type");
	if (Result.Name == "unsigned" || Result.Name == "signed" || Result.Name == "long" || Result.Name == "short")
	{
		// Built-in types can take several words: "unsigned long int" becomes one name with single
		// blanks.
		while (IsAt("int") || IsAt("long") || IsAt("char") || IsAt("short"))
		{
			Result.Name += " " + std::string(Take().Text);
		}
	}
	while (TakeIf("::"))
	{
		Result.Name += "::" + ExpectName("the rest of the type's name");
	}
	if (TakeIf("<"))
	{
		while (!TakeIf(">"))
		{
			Result.Arguments.push_back(TemplateArgument());
			if (!TakeIf(",") && !IsAt(">"))
			{
				Fail("expected ',' or '>' in the arguments of " + Result.Name + ", found " + Here());
			}
		}
	}
	while (true)
	{
		if (TakeIf("const"))
		{
			// A const behind the name belongs to the value only while no '*' has been read: "int32
			// const*" sets IsConst, "int32* const" does not.
			Result.IsConst |= Result.Pointers == 0;
		}
		else if (TakeIf("*"))
		{
			++Result.Pointers;
		}
		else if (TakeIf("&"))
		{
			// The first '&' makes a reference; a second one finds IsReference set and makes it an
			// rvalue reference.
			Result.IsRvalue = Result.IsReference;
			Result.IsReference = true;
		}
		else
		{
			return Result;
		}
	}
}

FTypeRef FTokenReader::TemplateArgument()
{
	// A number as an argument, such as the 4 in TInlineAllocator<4>, travels as a type whose name
	// is "4".
	if (Peek().Kind == ETokenKind::Number)
	{
		FTypeRef Number;
		Number.Line = Peek().Line;
		Number.Name = Take().Text;
		return Number;
	}
	return Type();
}
