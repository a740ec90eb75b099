/*
 * Turns C++ text into tokens and a list of includes, and follows the preprocessor's conditions on
 * the way. Tokenize runs one FLexer over the text: Directive handles each # that begins a line,
 * and other tokens go through Add, which drops those in skipped parts. Both work on Branches, the
 * stack of open #ifs. A condition gets an FLexer of its own, and FCondition then finds it true,
 * false or unknown. An unknown condition is tolerated until a word that IsMarkup knows depends on
 * it; then FReadError is thrown.
 */
#include "Lexer.h"

#include <optional>
#include <set>

bool IsMarkup(std::string_view Word)
{
	static const std::set<std::string_view> Words = { "UCLASS", "USTRUCT", "UENUM", "UINTERFACE", "UPROPERTY", "UFUNCTION", "UDELEGATE", "GENERATED_BODY",
		"GENERATED_UCLASS_BODY", "GENERATED_USTRUCT_BODY", "GENERATED_UINTERFACE_BODY", "GENERATED_IINTERFACE_BODY" };
	// A cheap way out for most words. A new markup word with another first letter has to be
	// admitted here too.
	if (Word.empty() || (Word[0] != 'U' && Word[0] != 'G' && Word[0] != 'D'))
	{
		return false;
	}
	return Words.contains(Word) || Word.starts_with("DECLARE_DYNAMIC_");
}

namespace
{
	// The test for 0x80 keeps the bytes of UTF-8 letters within a word.
	bool IsWordStart(char C) { return (C >= 'a' && C <= 'z') || (C >= 'A' && C <= 'Z') || C == '_' || C == '$' || (C & 0x80); }
	bool IsDigit(char C) { return C >= '0' && C <= '9'; }
	bool IsWord(char C) { return IsWordStart(C) || IsDigit(C); }
	// A newline is left out, because callers have to count it and note the start of a line.
	bool IsSpace(char C) { return C == ' ' || C == '\t' || C == '\r' || C == '\f' || C == '\v'; }

	/** The condition of an #if. No value means that the tool does not know a name in it. */
	class FCondition
	{
	public:
		// Only references are kept, so the tokens and defines must outlive the condition. The
		// tokens must finish with an End token, where parsing stops.
		FCondition(const FTokens& InTokens, const FDefines& InDefines)
			: Tokens(InTokens.Tokens)
			, Defines(InDefines)
		{}

		std::optional<long> Evaluate()
		{
			// Tokens left over mean that the grammar here does not cover the condition, so "A + 1"
			// is unknown even if A is known.
			const std::optional<long> Value = Or();
			return Tokens[At].Kind == ETokenKind::End ? Value : std::nullopt;
		}

	private:
		const std::vector<FToken>& Tokens;
		const FDefines& Defines;
		size_t At = 0;

		// FLexer makes "||" two tokens of one character each, so an operator is matched token by
		// token. At moves only if all of them match.
		bool Take(std::string_view Symbols)
		{
			for (size_t Index = 0; Index < Symbols.size(); ++Index)
			{
				if (At + Index >= Tokens.size() || !Tokens[At + Index].Is(Symbols.substr(Index, 1)))
				{
					return false;
				}
			}
			At += Symbols.size();
			return true;
		}

		std::optional<long> Or()
		{
			std::optional<long> Left = And();
			while (Take("||"))
			{
				// The right side is parsed even when the left one has decided, since its tokens
				// must be consumed. Unknown || 1 is 1, but unknown || 0 stays unknown.
				const std::optional<long> Right = And();
				const bool IsTrue = (Left && *Left) || (Right && *Right);
				Left = IsTrue ? std::optional<long>(1) : Left && Right ? std::optional<long>(0) : std::nullopt;
			}
			return Left;
		}

		std::optional<long> And()
		{
			std::optional<long> Left = Comparison();
			while (Take("&&"))
			{
				const std::optional<long> Right = Comparison();
				// One known zero decides: 0 && unknown is 0, while 1 && unknown stays unknown.
				const bool IsFalse = (Left && !*Left) || (Right && !*Right);
				Left = IsFalse ? std::optional<long>(0) : Left && Right ? std::optional<long>(1) : std::nullopt;
			}
			return Left;
		}

		std::optional<long> Comparison()
		{
			const std::optional<long> Left = Unary();
			// The longer operators come first. Otherwise ">" would match the start of ">=" and
			// leave "=" to be read as an operand.
			static constexpr std::string_view Operators[] = { "==", "!=", ">=", "<=", ">", "<" };
			for (const std::string_view Operator : Operators)
			{
				if (!Take(Operator))
				{
					continue;
				}
				const std::optional<long> Right = Unary();
				if (!Left || !Right)
				{
					return std::nullopt;
				}
				return Operator == "==" ? *Left == *Right
					: Operator == "!="  ? *Left != *Right
					: Operator == ">="  ? *Left >= *Right
					: Operator == "<="  ? *Left <= *Right
					: Operator == ">"   ? *Left > *Right
										: *Left < *Right;
			}
			return Left;
		}

		std::optional<long> Unary()
		{
			if (Take("!"))
			{
				const std::optional<long> Value = Unary();
				return Value ? std::optional<long>(!*Value) : std::nullopt;
			}
			if (Take("("))
			{
				const std::optional<long> Value = Or();
				return Take(")") ? Value : std::nullopt;
			}
			const FToken& Token = Tokens[At];
			if (Token.Kind == ETokenKind::Number)
			{
				++At;
				// Base 0 accepts hexadecimal and octal, and strtol stops at a suffix: "0x10" gives
				// 16 and "201703L" gives 201703.
				return std::strtol(std::string(Token.Text).c_str(), nullptr, 0);
			}
			if (!Token.IsIdentifier())
			{
				return std::nullopt;
			}
			++At;
			if (Token.Text == "defined")
			{
				const bool HasBracket = Take("(");
				const auto Found = Defines.find(Tokens[At].Text);
				++At;
				if (HasBracket && !Take(")"))
				{
					return std::nullopt;
				}
				// A name missing from Defines is unknown rather than undefined, so !defined(X) is
				// unknown for it as well.
				return Found != Defines.end() ? std::optional<long>(1) : std::nullopt;
			}
			if (Token.Text == "true" || Token.Text == "false")
			{
				return Token.Text == "true";
			}
			SkipArguments();
			const auto Found = Defines.find(Token.Text);
			return Found != Defines.end() ? std::optional<long>(Found->second) : std::nullopt;
		}

		/** Of a macro that is called like a function: its value is unknown. */
		void SkipArguments()
		{
			if (!Tokens[At].Is("("))
			{
				return;
			}
			int Depth = 0;
			do
			{
				// The first token is the opening bracket, hence the test at the end of the loop.
				// For "(a, (b))" Depth goes 1, 2, 1, 0, and At ends behind the last bracket.
				Depth += Tokens[At].Is("(") ? 1 : Tokens[At].Is(")") ? -1 : 0;
				++At;
			} while (Depth > 0 && Tokens[At].Kind != ETokenKind::End);
		}
	};

	// Serves for a single Run, which moves the result out. Tokens are views into the text and not
	// copies.
	class FLexer
	{
	public:
		FLexer(std::string_view InText, const FDefines& InDefines)
			: Text(InText)
			, Defines(InDefines)
		{}

		FTokens Run()
		{
			bool IsLineStart = true;
			while (SkipSpace(IsLineStart))
			{
				if (Text[At] == '#' && IsLineStart)
				{
					Directive();
					continue;
				}
				IsLineStart = false;
				// Skipped parts are lexed too, because the directives in them still open and close
				// branches.
				Add(Next());
			}
			if (!Branches.empty())
			{
				throw FReadError(Branches.back().Line, "this #if has no #endif");
			}
			Result.Tokens.push_back({ ETokenKind::End, Line, {} });
			return std::move(Result);
		}

	private:
		/** An #if that is open. */
		struct FBranch
		{
			uint32_t Line;
			bool IsRead; // tokens of the present part are passed on
			bool IsDecided; // a part was taken, the rest is skipped
			bool IsUnknown; // nobody knows which part counts: no markup may stand in any of them
		};

		std::string_view Text;
		const FDefines& Defines;
		size_t At = 0;
		uint32_t Line = 1;
		std::vector<FBranch> Branches;
		FTokens Result;

		// Past the end this gives a zero character, which is no word, digit or quote, so loops
		// over words and numbers end there.
		char Peek(size_t Offset = 0) const { return At + Offset < Text.size() ? Text[At + Offset] : '\0'; }

		bool IsRead() const
		{
			// Each enclosing #if has to be read: an "#if 1" inside an "#if 0" is skipped.
			for (const FBranch& Branch : Branches)
			{
				if (!Branch.IsRead)
				{
					return false;
				}
			}
			return true;
		}

		/** Whether markup here might count although the tool cannot tell. */
		const FBranch* FindUnknown() const
		{
			const FBranch* Unknown = nullptr;
			for (const FBranch& Branch : Branches)
			{
				// Tested before IsRead, since an unread part of an undecided #if might still
				// count. A part that is surely skipped rules out everything inside it. Otherwise
				// the innermost undecided #if is returned.
				if (Branch.IsUnknown)
				{
					Unknown = &Branch;
				}
				else if (!Branch.IsRead)
				{
					return nullptr;
				}
			}
			return Unknown;
		}

		void Add(const FToken& Token)
		{
			if (Token.IsIdentifier() && IsMarkup(Token.Text))
			{
				// Comes before the test of IsRead, so that markup in the #else of an undecided #if
				// is refused as well.
				if (const FBranch* Unknown = FindUnknown())
				{
					throw FReadError(Token.Line,
						std::string(Token.Text) + " depends on a condition that cannot be decided here (line " + std::to_string(Unknown->Line) + ")");
				}
				Result.HasMarkup |= IsRead();
			}
			if (IsRead())
			{
				Result.Tokens.push_back(Token);
			}
		}

		void SkipComment()
		{
			const uint32_t Start = Line;
			const size_t End = Text.find("*/", At + 2);
			if (End == std::string_view::npos)
			{
				throw FReadError(Start, "this comment does not end");
			}
			for (; At < End + 2; ++At)
			{
				Line += Text[At] == '\n';
			}
		}

		void SkipLineComment()
		{
			// Stops in front of the newline, so that SkipSpace counts it and notes the line start.
			// A backslash before the newline carries the comment on to the next line.
			while (At < Text.size() && Text[At] != '\n')
			{
				At += Text[At] == '\\' && Peek(1) == '\n' ? (++Line, 2) : 1;
			}
		}

		/** Goes to the next token; false at the end of the file. */
		bool SkipSpace(bool& IsLineStart)
		{
			while (At < Text.size())
			{
				const char C = Text[At];
				if (C == '\n')
				{
					++Line, ++At;
					IsLineStart = true;
				}
				else if (IsSpace(C) || (C == '\\' && (Peek(1) == '\n' || Peek(1) == '\r')) || (At == 0 && Text.starts_with("\xEF\xBB\xBF")))
				{
					// A byte order mark is three bytes long, and is accepted only at the very
					// start.
					At += At == 0 && C == '\xEF' ? 3 : 1;
				}
				else if (C == '/' && Peek(1) == '/')
				{
					SkipLineComment();
				}
				else if (C == '/' && Peek(1) == '*')
				{
					SkipComment();
				}
				else
				{
					return true;
				}
			}
			return false;
		}

		FToken Next()
		{
			const size_t Start = At;
			const uint32_t StartLine = Line;
			const char C = Text[At];
			ETokenKind Kind = ETokenKind::Symbol;
			if (IsWordStart(C))
			{
				while (IsWord(Peek()))
				{
					++At;
				}
				const std::string_view Word = Text.substr(Start, At - Start);
				const bool IsRaw = Word == "R" || Word == "uR" || Word == "u8R" || Word == "LR" || Word == "UR";
				if (Peek() == '"' && (IsRaw || Word == "u" || Word == "u8" || Word == "L" || Word == "U"))
				{
					// Both functions expect At on the opening quote, and the token includes the
					// prefix.
					IsRaw ? SkipRawString() : SkipLiteral('"');
					Kind = ETokenKind::String;
				}
				else
				{
					Kind = ETokenKind::Identifier;
				}
			}
			else if (IsDigit(C) || (C == '.' && IsDigit(Peek(1))))
			{
				// A quote belongs to the number only between digits, as in 1'000, and a sign only
				// after an exponent: 1e-5 is one token, but 0x1E+2 is three.
				while (IsWord(Peek()) || Peek() == '.' || (Peek() == '\'' && IsWord(Peek(1)))
					|| ((Peek() == '+' || Peek() == '-') && (Text[At - 1] == 'e' || Text[At - 1] == 'E') && !Text.substr(Start).starts_with("0x")))
				{
					++At;
				}
				Kind = ETokenKind::Number;
			}
			else if (C == '"' || C == '\'')
			{
				SkipLiteral(C);
				Kind = C == '"' ? ETokenKind::String : ETokenKind::Character;
			}
			else
			{
				// Only "::" becomes a symbol of two characters; FCondition::Take relies on the
				// others being single.
				At += C == ':' && Peek(1) == ':' ? 2 : 1;
			}
			return { Kind, StartLine, Text.substr(Start, At - Start) };
		}

		void SkipLiteral(char Quote)
		{
			const uint32_t Start = Line;
			++At;
			while (Peek() != Quote)
			{
				if (At >= Text.size() || Text[At] == '\n')
				{
					throw FReadError(Start, "this literal does not end");
				}
				Line += Text[At] == '\\' && Peek(1) == '\n';
				// A backslash takes the next character with it, so an escaped quote does not end
				// the literal.
				At += Text[At] == '\\' ? 2 : 1;
			}
			++At;
		}

		void SkipRawString()
		{
			const size_t Bracket = Text.find('(', At);
			// For R"x(...)x" this is )x", the only thing that ends the literal; quotes,
			// backslashes and newlines before it are plain content.
			const std::string End = Bracket == std::string_view::npos ? "" : ")" + std::string(Text.substr(At + 1, Bracket - At - 1)) + "\"";
			const size_t Found = End.empty() ? std::string_view::npos : Text.find(End, Bracket);
			if (Found == std::string_view::npos)
			{
				throw FReadError(Line, "this literal does not end");
			}
			for (; At < Found + End.size(); ++At)
			{
				Line += Text[At] == '\n';
			}
		}

		/** The rest of a directive's line, continued lines joined. */
		std::string_view RestOfLine()
		{
			const size_t Start = At;
			while (At < Text.size() && Text[At] != '\n')
			{
				if (Text[At] == '\\' && (Peek(1) == '\n' || (Peek(1) == '\r' && Peek(2) == '\n')))
				{
					At += Peek(1) == '\n' ? 2 : 3;
					++Line;
				}
				else if (Text[At] == '/' && Peek(1) == '*')
				{
					SkipComment();
				}
				else
				{
					++At;
				}
			}
			// Comments and line continuations are still in this text; the lexer of a condition
			// skips them again.
			return Text.substr(Start, At - Start);
		}

		std::optional<long> Evaluate(std::string_view Condition) const
		{
			FLexer Lexer(Condition, Defines);
			const FTokens Tokens = Lexer.Run();
			return FCondition(Tokens, Defines).Evaluate();
		}

		void Directive()
		{
			// Kept for messages, since RestOfLine moves Line on when the directive is continued.
			const uint32_t Start = Line;
			++At;
			while (IsSpace(Peek()))
			{
				++At;
			}
			const size_t WordStart = At;
			while (IsWord(Peek()))
			{
				++At;
			}
			const std::string_view Word = Text.substr(WordStart, At - WordStart);
			// Read for every directive, so the body of a #define, however many lines it has,
			// yields no tokens.
			const std::string_view Rest = RestOfLine();

			if (Word == "if")
			{
				Open(Start, Evaluate(Rest));
			}
			else if (Word == "ifdef" || Word == "ifndef")
			{
				const std::string Name = Trim(Rest);
				std::optional<long> Value = Defines.contains(Name) ? std::optional<long>(1) : std::nullopt;
				if (Word == "ifndef")
				{
					// A known name makes #ifndef false. For an unknown one only the guard pattern
					// makes it true; without that, markup in any file with an include guard would
					// be refused.
					Value = Value ? std::optional<long>(0) : IsGuard(Name) ? std::optional<long>(1) : std::nullopt;
				}
				Open(Start, Value);
			}
			else if (Word == "elif" || Word == "else" || Word == "endif")
			{
				if (Branches.empty())
				{
					throw FReadError(Start, "#" + std::string(Word) + " without #if");
				}
				if (Word == "endif")
				{
					Branches.pop_back();
				}
				else
				{
					Continue(Word == "else" ? std::optional<long>(1) : Evaluate(Rest));
				}
			}
			else if (Word == "include" && IsRead())
			{
				const size_t First = Rest.find_first_of("\"<");
				// An include that names a macro has no quote or bracket, and is not recorded.
				const size_t Last = First == std::string_view::npos ? First : Rest.find_first_of("\">", First + 1);
				if (Last != std::string_view::npos)
				{
					Result.Includes.push_back({ Rest.substr(First + 1, Last - First - 1), Start });
				}
			}
		}

		static std::string Trim(std::string_view Rest)
		{
			// Takes just the first word, so " NAME // why" gives "NAME".
			size_t Start = 0;
			while (Start < Rest.size() && IsSpace(Rest[Start]))
			{
				++Start;
			}
			size_t End = Start;
			while (End < Rest.size() && IsWord(Rest[End]))
			{
				++End;
			}
			return std::string(Rest.substr(Start, End - Start));
		}

		/** An #ifndef whose next line defines the same name guards the file or gives a default. */
		bool IsGuard(const std::string& Name) const
		{
			// At must already be behind the #ifndef line, so Directive calls RestOfLine first.
			// "#ifndef LIMIT" followed by "#define LIMIT 8" passes.
			const size_t Next = Text.find_first_not_of(" \t\r\n", At);
			if (Next == std::string_view::npos || Text[Next] != '#')
			{
				return false;
			}
			const std::string_view Line = Text.substr(Next, Text.find('\n', Next) - Next);
			const size_t Define = Line.find("define");
			return Define != std::string_view::npos && Trim(Line.substr(Define + 6)) == Name;
		}

		void Open(uint32_t Start, std::optional<long> Value)
		{
			// An unknown condition counts as taken, so the tokens of its first part are passed on.
			const bool IsTaken = !Value || *Value;
			Branches.push_back({ Start, IsTaken, IsTaken, !Value });
		}

		void Continue(std::optional<long> Value)
		{
			FBranch& Branch = Branches.back();
			// The first two steps need IsDecided as the earlier parts left it, so it is updated
			// last. In "#if 0, #elif 1, #else" the second part is read and sets it, and the #else
			// is then skipped.
			Branch.IsUnknown |= !Branch.IsDecided && !Value;
			Branch.IsRead = !Branch.IsDecided && (!Value || *Value);
			Branch.IsDecided |= Branch.IsRead;
		}
	};
}

// The result holds views into Text, so the caller must keep the text for as long as the tokens are
// used.
FTokens Tokenize(std::string_view Text, const FDefines& Defines) { return FLexer(Text, Defines).Run(); }
