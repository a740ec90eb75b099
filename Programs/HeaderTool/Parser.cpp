#include "Parser.h"

#include <algorithm>

#include "TokenReader.h"

namespace
{
	bool IsBodyMacro(std::string_view Word) { return Word.starts_with("GENERATED_") && Word.ends_with("BODY"); }

	/** Reads the marked types of one header. */
	class FParser : FTokenReader
	{
	public:
		FParser(FHeader& InHeader, const std::vector<FToken>& InTokens)
			: FTokenReader(InTokens)
			, Header(InHeader)
		{}

		void Run() { Scope(false); }

	private:
		FHeader& Header;

		// ---- File scope ----

		/** A namespace, or the whole file. */
		void Scope(bool IsNamespace)
		{
			while (!IsEnd())
			{
				const FToken& Token = Peek();
				if (IsNamespace && Token.Is("}"))
				{
					Take();
					return;
				}
				if (Token.IsIdentifier() && IsMarkup(Token.Text))
				{
					if (IsNamespace)
					{
						Fail(std::string(Token.Text) + " inside a namespace: described types stand at file scope");
					}
					Markup();
				}
				else if (Token.Is("namespace") || Token.Is("extern"))
				{
					while (!IsEnd() && !IsAt("{") && !IsAt(";") && !IsAt("="))
					{
						Take();
					}
					if (TakeIf("{"))
					{
						Scope(true);
					}
				}
				else if (Token.Is("class"))
				{
					PlainClass();
				}
				else if (Token.Is("{") || Token.Is("(") || Token.Is("["))
				{
					SkipBrackets();
				}
				else
				{
					Take();
				}
			}
			if (IsNamespace)
			{
				Fail("a namespace does not end");
			}
		}

		void Markup()
		{
			const std::string_view Word = Peek().Text;
			if (Word == "UCLASS" || Word == "UINTERFACE" || Word == "USTRUCT")
			{
				Take();
				Record(Word == "UCLASS" ? ETypeKind::Class : Word == "USTRUCT" ? ETypeKind::Struct : ETypeKind::Interface);
			}
			else if (Word == "UENUM")
			{
				Take();
				Enum();
			}
			else if (Word == "UDELEGATE")
			{
				Take();
				Specifiers();
				if (!Peek().Text.starts_with("DECLARE_DYNAMIC_"))
				{
					Fail("expected a dynamic delegate after UDELEGATE, found " + Here());
				}
			}
			else if (Word.starts_with("DECLARE_DYNAMIC_"))
			{
				Delegate("", EAccess::Public);
			}
			else
			{
				Fail(std::string(Word) + " outside a marked type");
			}
		}

		/** A class without markup may be the I part of an interface; everything else is skipped. */
		void PlainClass()
		{
			const size_t Start = At;
			Take();
			SkipDecorations();
			if (!Peek().IsIdentifier())
			{
				return;
			}
			const std::string Name(Take().Text);
			FTypeDecl* Interface = nullptr;
			for (FTypeDecl& Type : Header.Types)
			{
				if (Type.Info.Kind == ETypeKind::Interface && Type.Native == Name)
				{
					Interface = &Type;
				}
			}
			while (!IsEnd() && !IsAt("{") && !IsAt(";") && !IsAt("(") && !IsAt("=") && !IsAt(">"))
			{
				Take();
			}
			if (!IsAt("{"))
			{
				return;
			}
			if (!Interface)
			{
				SkipBrackets();
				return;
			}
			if (Interface->NativeBodyLine)
			{
				throw FReadError(Tokens[Start].Line, Name + " is defined twice");
			}
			Body(*Interface, true);
		}

		// ---- Classes, structures and interfaces ----

		void Record(ETypeKind Kind)
		{
			FTypeDecl Type;
			Type.Info.Kind = Kind;
			Type.Line = Peek().Line;
			Type.Info.Header = Header.Include;
			ApplySpecifiers(Specifiers(), Type);

			SkipDecorations();
			const char* Keyword = Kind == ETypeKind::Struct ? "struct" : "class";
			if (!TakeIf(Keyword) && !(Kind == ETypeKind::Struct && TakeIf("class")))
			{
				Fail(std::string("expected '") + Keyword + "' after the markup, found " + Here());
			}
			SkipDecorations();
			Type.Info.Name = ExpectName("the name of the type");
			while (TakeIf("::"))
			{
				Type.Info.Name += "::" + ExpectName("the rest of the name");
			}
			if (IsAt("<"))
			{
				Fail("templates cannot be described");
			}
			TakeIf("final");
			CheckPrefix(Type);
			if (TakeIf(":"))
			{
				do
				{
					while (TakeIf("public") || TakeIf("protected") || TakeIf("private") || TakeIf("virtual"))
					{
					}
					Type.Bases.push_back(this->Type().Text());
				} while (TakeIf(","));
			}
			if (!IsAt("{"))
			{
				Fail("expected the body of " + Type.Info.Name + ", found " + Here());
			}
			if (Kind == ETypeKind::Interface)
			{
				Type.Native = "I" + Type.Info.Name.substr(1);
			}
			Body(Type, false);
			if (!Type.BodyLine && !Type.HasFlag("CLASS_NoExport") && !Type.HasFlag("CLASS_Intrinsic") && !Type.HasFlag("STRUCT_NoExport"))
			{
				throw FReadError(Type.Line, Type.Info.Name + " has no GENERATED_BODY()");
			}
			Header.Types.push_back(std::move(Type));
		}

		void CheckPrefix(const FTypeDecl& Type) const
		{
			const std::string& Name = Type.Info.Name;
			const std::string_view Allowed = Type.Info.Kind == ETypeKind::Struct ? "F" : Type.Info.Kind == ETypeKind::Class ? "UA" : "U";
			if (Name.size() < 2 || Allowed.find(Name[0]) == std::string_view::npos)
			{
				throw FReadError(Type.Line, "the name " + Name + " must begin with " + (Allowed == "UA" ? "U or A" : std::string(Allowed)));
			}
		}

		/** Reads a body in braces. IsNative: the I part of an interface, which holds the functions. */
		void Body(FTypeDecl& Type, bool IsNative)
		{
			const uint32_t Start = Peek().Line;
			Expect("{", "at the start of the body");
			const bool IsStruct = Type.Info.Kind == ETypeKind::Struct;
			const std::string& Name = IsNative ? Type.Native : Type.Info.Name;
			EAccess Access = IsStruct ? EAccess::Public : EAccess::Private;
			while (!TakeIf("}"))
			{
				if (IsEnd())
				{
					throw FReadError(Start, "the body of " + Name + " does not end");
				}
				const FToken& Token = Peek();
				const bool IsAccess = (Token.Is("public") || Token.Is("protected") || Token.Is("private")) && Peek(1).Is(":");
				if (IsAccess)
				{
					Access = Token.Is("public") ? EAccess::Public : Token.Is("protected") ? EAccess::Protected : EAccess::Private;
					At += 2;
				}
				else if (Token.IsIdentifier() && IsMarkup(Token.Text))
				{
					MemberMarkup(Type, IsNative, Access);
				}
				else
				{
					PlainMember(Type, IsNative, Name);
				}
			}
			uint32_t& BodyLine = IsNative ? Type.NativeBodyLine : Type.BodyLine;
			if (IsNative && !BodyLine)
			{
				throw FReadError(Start, Name + " has no GENERATED_BODY()");
			}
		}

		void MemberMarkup(FTypeDecl& Type, bool IsNative, EAccess& Access)
		{
			const FToken& Token = Take();
			const std::string_view Word = Token.Text;
			if (IsBodyMacro(Word))
			{
				uint32_t& BodyLine = IsNative ? Type.NativeBodyLine : Type.BodyLine;
				if (BodyLine)
				{
					throw FReadError(Token.Line, "a second " + std::string(Word) + " in one type");
				}
				BodyLine = Token.Line;
				const bool IsLegacy = Word == "GENERATED_UCLASS_BODY" || Word == "GENERATED_UINTERFACE_BODY" || Word == "GENERATED_IINTERFACE_BODY";
				Type.IsLegacyBody |= IsLegacy && !IsNative;
				Access = IsLegacy || Type.Info.Kind == ETypeKind::Struct ? EAccess::Public : EAccess::Private;
				SkipBrackets();
			}
			else if (Word == "UPROPERTY")
			{
				if (Type.Info.Kind == ETypeKind::Interface)
				{
					throw FReadError(Token.Line, "interfaces have no properties");
				}
				Type.Properties.push_back(Property(Type, Access));
			}
			else if (Word == "UFUNCTION")
			{
				if (Type.Info.Kind == ETypeKind::Struct)
				{
					throw FReadError(Token.Line, "structures have no described functions");
				}
				if (Type.Info.Kind == ETypeKind::Interface && !IsNative)
				{
					throw FReadError(Token.Line, "the functions of an interface belong into " + Type.Native);
				}
				FFunctionDecl Declared = Function(Access);
				if (std::any_of(Type.Functions.begin(), Type.Functions.end(), [&](const FFunctionDecl& Other) { return Other.Name == Declared.Name; }))
				{
					throw FReadError(Declared.Line, "described functions cannot be overloaded: there is already a " + Declared.Name);
				}
				Type.Functions.push_back(std::move(Declared));
				(IsNative ? Type.NativeMembers : Type.Members).push_back(Type.Functions.back().Name);
			}
			else if (Word.starts_with("DECLARE_DYNAMIC_"))
			{
				--At;
				Delegate(IsNative ? Type.Native : Type.Info.Name, Access);
			}
			else if (Word == "UDELEGATE")
			{
				Specifiers();
			}
			else
			{
				throw FReadError(Token.Line, std::string(Word) + " inside another type: described types stand at file scope");
			}
		}

		/** Members without markup matter only by their names: constructors and what the tool would otherwise declare. */
		void PlainMember(FTypeDecl& Type, bool IsNative, const std::string& Name)
		{
			const FToken& Token = Peek();
			if (Token.Is("{") || Token.Is("(") || Token.Is("["))
			{
				SkipBrackets();
				return;
			}
			Take();
			if (!Token.IsIdentifier() || !IsAt("("))
			{
				return;
			}
			const bool IsDestructor = At >= 2 && Tokens[At - 2].Is("~");
			std::vector<std::string>& Members = IsNative ? Type.NativeMembers : Type.Members;
			Members.push_back((IsDestructor ? "~" : "") + std::string(Token.Text));
			const size_t Start = At;
			SkipBrackets();
			if (IsNative)
			{
				return;
			}
			if (Token.Text == "AddReferencedObjects")
			{
				Type.HasReferencedObjects |= IsStatic(Start - 1);
			}
			else if (Token.Text == Name && !IsDestructor)
			{
				Constructor(Type, Start);
			}
		}

		/** Whether the member whose name stands at Index was declared static. */
		bool IsStatic(size_t Index) const
		{
			while (Index > 0 && !Tokens[Index - 1].Is(";") && !Tokens[Index - 1].Is("}") && !Tokens[Index - 1].Is(":") && !Tokens[Index - 1].Is("{"))
			{
				if (Tokens[--Index].Is("static"))
				{
					return true;
				}
			}
			return false;
		}

		/** Start is the bracket of the parameters, and the parser stands behind them. */
		void Constructor(FTypeDecl& Type, size_t Start)
		{
			bool HasInitializer = false;
			bool HasDefault = false;
			bool IsSpecial = false; // copy, move, or the engine's own
			for (size_t Index = Start; Index < At; ++Index)
			{
				HasInitializer |= Tokens[Index].Is("FObjectInitializer");
				HasDefault |= Tokens[Index].Is("=");
				IsSpecial |= Tokens[Index].Is(Type.Info.Name) || Tokens[Index].Is("FVTableHelper");
			}
			if (HasInitializer)
			{
				Type.HasInitializerConstructor = true;
			}
			else if (At - Start == 2 || HasDefault)
			{
				Type.HasDefaultConstructor = true;
			}
			else if (!IsSpecial)
			{
				Type.HasOtherConstructor = true;
			}
		}

		FPropertyDecl Property(const FTypeDecl& Owner, EAccess Access)
		{
			FPropertyDecl Result;
			Result.Line = Peek().Line;
			const FSpecifiers Given = Specifiers();
			ApplySpecifiers(Given, Result, Owner.Info.Kind == ETypeKind::Struct);
			Result.Flags.push_back(Access == EAccess::Public ? "CPF_NativeAccessSpecifierPublic"
					: Access == EAccess::Protected           ? "CPF_NativeAccessSpecifierProtected"
															 : "CPF_NativeAccessSpecifierPrivate");

			SkipDecorations();
			if (IsAt("static"))
			{
				Fail("a described member cannot be static");
			}
			Result.Type = Type();
			if (Result.Type.IsReference)
			{
				Fail("a described member cannot be a reference");
			}
			SkipDecorations();
			Result.Line = Peek().Line;
			Result.Name = ExpectName("the name of the member");
			if (IsAt("("))
			{
				Fail("UPROPERTY in front of a function");
			}
			if (TakeIf(":"))
			{
				if (!Take().Is("1"))
				{
					--At;
					Fail("a described bit field has one bit");
				}
				Result.IsBit = true;
			}
			else if (IsAt("["))
			{
				Result.IsArray = true;
				SkipBrackets();
				if (IsAt("["))
				{
					Fail("a described array has one dimension");
				}
			}
			SkipDecorations();
			if (IsAt("="))
			{
				while (!IsEnd() && !IsAt(";"))
				{
					IsAt("{") || IsAt("(") || IsAt("[") ? SkipBrackets() : void(Take());
				}
			}
			else if (IsAt("{"))
			{
				SkipBrackets();
			}
			if (IsAt(","))
			{
				Fail("each described member needs a declaration of its own");
			}
			Expect(";", ("after the member " + Result.Name).c_str());
			return Result;
		}

		FFunctionDecl Function(EAccess Access)
		{
			FFunctionDecl Result;
			Result.Line = Peek().Line;
			const FSpecifiers Given = Specifiers();
			ApplySpecifiers(Given, Result);
			Result.Flags.push_back(Access == EAccess::Public ? "FUNC_Public" : Access == EAccess::Protected ? "FUNC_Protected" : "FUNC_Private");

			while (true)
			{
				SkipDecorations();
				if (TakeIf("virtual"))
				{
					Result.IsVirtual = true;
				}
				else if (TakeIf("static"))
				{
					Result.IsStatic = true;
				}
				else
				{
					break;
				}
			}
			Result.Return = Type();
			SkipDecorations();
			Result.Line = Peek().Line;
			Result.Name = ExpectName("the name of the function");
			Expect("(", ("after the function " + Result.Name).c_str());
			while (!TakeIf(")"))
			{
				if (IsAt("void") && Peek(1).Is(")"))
				{
					Take();
					continue;
				}
				Result.Parameters.push_back(Parameter(Result));
				if (!TakeIf(",") && !IsAt(")"))
				{
					Fail("expected ',' or ')' after a parameter of " + Result.Name + ", found " + Here());
				}
			}
			FunctionEnd(Result);
			CheckFunction(Result);
			TypeWildcards(Result);
			return Result;
		}

		/** Changes the type of the parameters that take any structure. The header gives them a type that stands for all. */
		static void TypeWildcards(FFunctionDecl& Function)
		{
			for (const auto& [Key, Names] : Function.Meta)
			{
				for (FPropertyDecl& Parameter : Function.Parameters)
				{
					if (Function.HasCustomThunk && Key == "CustomStructureParam" && ("," + Names + ",").find("," + Parameter.Name + ",") != std::string::npos)
					{
						Parameter.Type.Name = "FWildcardArgument";
					}
				}
			}
		}

		FPropertyDecl Parameter(FFunctionDecl& Function)
		{
			FPropertyDecl Result;
			FSpecifiers Given;
			SkipDecorations();
			if (TakeIf("UPARAM"))
			{
				Given = Specifiers();
			}
			Result.Type = Type();
			Result.Line = Peek().Line;
			Result.Name = ExpectName("the name of a parameter");
			if (IsAt("["))
			{
				Fail("a parameter cannot be a C array");
			}
			if (TakeIf("="))
			{
				const size_t Start = At;
				for (int Angles = 0; !IsEnd() && !IsAt(")") && (Angles > 0 || !IsAt(","));)
				{
					Angles += IsAt("<") ? 1 : IsAt(">") ? -1 : 0;
					IsAt("{") || IsAt("(") || IsAt("[") ? SkipBrackets() : void(Take());
				}
				Result.Default = Join(Start, At);
				Function.Meta.emplace_back("CPP_Default_" + Result.Name, DefaultText(Start, At));
			}
			for (const FSpecifier& Specifier : Given.List)
			{
				if (Specifier.Name == "ref" || Specifier.Name == "Ref")
				{
					Result.Flags.push_back("CPF_ReferenceParm");
				}
				else if (Specifier.Name == "NotReplicated")
				{
					Result.Flags.push_back("CPF_RepSkip");
				}
				else if (Specifier.Name == "DisplayName")
				{
					Result.Meta.emplace_back(Specifier.Name, Specifier.Value());
				}
				else if (Specifier.Name != "Const")
				{
					throw FReadError(Specifier.Line, "unknown specifier '" + Specifier.Name + "' in UPARAM");
				}
			}
			Result.Meta.insert(Result.Meta.end(), Given.Meta.begin(), Given.Meta.end());
			return Result;
		}

		/** A default value as text that a console command or a tool can import. */
		std::string DefaultText(size_t Start, size_t End) const
		{
			std::string Result;
			if (End - Start == 4 && Tokens[Start].Is("TEXT"))
			{
				AppendLiteral(Result, Tokens[Start + 2].Text);
				return Result;
			}
			if (End - Start == 1 && Tokens[Start].Kind == ETokenKind::String)
			{
				AppendLiteral(Result, Tokens[Start].Text);
				return Result;
			}
			if (End - Start == 1 && Tokens[Start].Is("nullptr"))
			{
				return "None";
			}
			if (End - Start == 1 && Tokens[Start].Kind == ETokenKind::Number)
			{
				Result = Tokens[Start].Text;
				const bool IsFloat = Result.find('.') != std::string::npos && (Result.back() == 'f' || Result.back() == 'F');
				return IsFloat ? Result.substr(0, Result.size() - 1) : Result;
			}
			return Escape(Join(Start, End));
		}

		/** What stands behind the parameters: qualifiers, "= 0", a body. */
		void FunctionEnd(FFunctionDecl& Function)
		{
			bool HasBody = false;
			while (!IsEnd())
			{
				SkipDecorations();
				if (TakeIf("const"))
				{
					Function.IsConst = true;
				}
				else if (TakeIf("override") || TakeIf("final"))
				{
					Function.IsVirtual = true;
				}
				else if (TakeIf("noexcept"))
				{
				}
				else if (IsAt("PURE_VIRTUAL"))
				{
					Take();
					SkipBrackets();
					TakeIf(";");
					HasBody = true;
					break;
				}
				else if (TakeIf("="))
				{
					if (!IsAt("0"))
					{
						Fail("a described function cannot be " + Here());
					}
					Take();
				}
				else if (IsAt("{"))
				{
					SkipBrackets();
					TakeIf(";");
					HasBody = true;
					break;
				}
				else
				{
					Expect(";", ("after the function " + Function.Name).c_str());
					break;
				}
			}
			if (HasBody && (Function.HasImplementation() || Function.IsEvent()))
			{
				throw FReadError(Function.Line,
					"the body of " + Function.Name + " is generated; write " + (Function.HasImplementation() ? Function.Name + "_Implementation" : "none"));
			}
		}

		void CheckFunction(const FFunctionDecl& Function) const
		{
			const char* Problem = nullptr;
			if (Function.IsEvent() && Function.IsStatic)
			{
				Problem = "an event or a remote call cannot be static";
			}
			else if (Function.IsEvent() && Function.IsVirtual)
			{
				Problem = "an event or a remote call cannot be virtual: its _Implementation is";
			}
			else if (Function.IsRemote() && !Function.Return.IsVoid())
			{
				Problem = "a remote call returns nothing";
			}
			else if (Function.IsRemote()
				&& std::any_of(Function.Parameters.begin(), Function.Parameters.end(), [](const FPropertyDecl& P) { return P.IsOut(); }))
			{
				Problem = "a remote call cannot give values back: pass by value or by const reference";
			}
			else if (Function.IsEvent() && Function.Return.IsReference)
			{
				Problem = "an event cannot return a reference";
			}
			if (Problem)
			{
				throw FReadError(Function.Line, Function.Name + ": " + Problem);
			}
		}

		// ---- Delegates ----

		/** DECLARE_DYNAMIC_[MULTICAST_]DELEGATE[_RetVal][_<N>Param[s]]( [Return,] Name, Type, Name, ... ) */
		void Delegate(const std::string& Scope, EAccess Access)
		{
			static constexpr const char* Counts[] = { "", "_OneParam", "_TwoParams", "_ThreeParams", "_FourParams", "_FiveParams", "_SixParams", "_SevenParams",
				"_EightParams", "_NineParams" };
			const FToken& Macro = Take();
			std::string_view Form = Macro.Text.substr(std::string_view("DECLARE_DYNAMIC_").size());
			const bool IsMulticast = Form.starts_with("MULTICAST_");
			Form.remove_prefix(IsMulticast ? 10 : 0);
			const bool IsKnown = Form.starts_with("DELEGATE");
			Form.remove_prefix(IsKnown ? 8 : 0);
			const bool HasReturn = Form.starts_with("_RetVal") && !IsMulticast;
			Form.remove_prefix(HasReturn ? 7 : 0);
			const auto Count = std::find(std::begin(Counts), std::end(Counts), Form);
			if (!IsKnown || Count == std::end(Counts))
			{
				throw FReadError(Macro.Line, "unknown kind of delegate: " + std::string(Macro.Text));
			}

			FTypeDecl Type;
			Type.Line = Macro.Line;
			Type.Access = Access;
			Type.Info.Kind = IsMulticast ? ETypeKind::MulticastDelegate : ETypeKind::Delegate;
			Type.Info.Header = Header.Include;
			FFunctionDecl Function;
			Function.Line = Macro.Line;
			Function.Return.Name = "void";
			Expect("(", "after the delegate's macro");
			if (HasReturn)
			{
				Function.Return = this->Type();
				Expect(",", "after the return type");
			}
			const std::string Name = ExpectName("the name of the delegate");
			if (Name[0] != 'F')
			{
				throw FReadError(Macro.Line, "the name " + Name + " must begin with F");
			}
			for (ptrdiff_t Index = 0; Index < Count - std::begin(Counts); ++Index)
			{
				Expect(",", "before a parameter of the delegate");
				FPropertyDecl Parameter;
				Parameter.Type = this->Type();
				Expect(",", "between a parameter's type and its name");
				Parameter.Line = Peek().Line;
				Parameter.Name = ExpectName("the name of a parameter");
				Function.Parameters.push_back(std::move(Parameter));
			}
			Expect(")", "after the delegate's last parameter");
			TakeIf(";");
			Type.Info.Name = Scope.empty() ? Name : Scope + "::" + Name;
			Function.Name = Name.substr(1) + "__DelegateSignature";
			Function.Flags = { "FUNC_Delegate", "FUNC_Public" };
			if (IsMulticast)
			{
				Function.Flags.push_back("FUNC_MulticastDelegate");
			}
			Type.Functions.push_back(std::move(Function));
			Header.Types.push_back(std::move(Type));
		}

		// ---- Enumerations ----

		void Enum()
		{
			FTypeDecl Type;
			Type.Info.Kind = ETypeKind::Enum;
			Type.Info.Header = Header.Include;
			Type.Line = Peek().Line;
			ApplySpecifiers(Specifiers(), Type);

			const bool IsNamespaced = TakeIf("namespace");
			if (IsNamespaced)
			{
				Type.Info.Name = ExpectName("the name of the enumeration's namespace");
				Expect("{", "after the namespace");
			}
			SkipDecorations();
			Expect("enum", "after UENUM");
			const bool IsScoped = TakeIf("class") || TakeIf("struct");
			SkipDecorations();
			const std::string Name = ExpectName("the name of the enumeration");
			Type.Form = IsNamespaced ? EEnumForm::Namespaced : IsScoped ? EEnumForm::Scoped : EEnumForm::Regular;
			Type.CppType = IsNamespaced ? Type.Info.Name + "::" + Name : Name;
			if (!IsNamespaced)
			{
				Type.Info.Name = Name;
			}
			if (TakeIf(":"))
			{
				Type.Underlying = this->Type().Text();
			}
			Expect("{", "at the start of the enumeration");
			while (!TakeIf("}"))
			{
				Enumerator(Type);
			}
			TakeIf(";");
			if (IsNamespaced)
			{
				for (int Depth = 1; Depth > 0;) // helpers may follow in the same namespace
				{
					if (IsEnd())
					{
						throw FReadError(Type.Line, "the namespace " + Type.Info.Name + " does not end");
					}
					IsAt("{") ? SkipBrackets() : void(Depth -= Take().Is("}"));
				}
			}
			if (Type.Enumerators.empty())
			{
				throw FReadError(Type.Line, Type.Info.Name + " has no enumerators");
			}
			Header.Types.push_back(std::move(Type));
		}

		void Enumerator(FTypeDecl& Type)
		{
			FEnumeratorDecl Result;
			Result.Name = ExpectName("the name of an enumerator");
			SkipDecorations();
			if (TakeIf("="))
			{
				while (!IsEnd() && !IsAt(",") && !IsAt("}") && !IsAt("UMETA"))
				{
					IsAt("(") || IsAt("{") ? SkipBrackets() : void(Take());
				}
			}
			if (TakeIf("UMETA"))
			{
				for (const FSpecifiers Given = Specifiers(); const FSpecifier& Specifier : Given.List)
				{
					Result.Meta.emplace_back(Specifier.Name, Specifier.HasValue ? Specifier.Value() : "true");
				}
			}
			if (!TakeIf(",") && !IsAt("}"))
			{
				Fail("expected ',' or '}' after the enumerator " + Result.Name + ", found " + Here());
			}
			Type.Enumerators.push_back(std::move(Result));
		}
	};

	/** The generated header must come last: it says which file the GENERATED_BODY macros belong to. */
	void CheckInclude(const FHeader& Header, const FTokens& Tokens)
	{
		const std::string Expected = Header.Name + ".generated.h";
		const auto Found = std::find_if(Tokens.Includes.begin(), Tokens.Includes.end(), [&](const FInclude& Include) { return Include.Path == Expected; });
		if (Found == Tokens.Includes.end())
		{
			for (const FTypeDecl& Type : Header.Types)
			{
				if (Type.Info.Kind != ETypeKind::Delegate && Type.Info.Kind != ETypeKind::MulticastDelegate)
				{
					throw FReadError(Type.Line, "the header has markup and must include \"" + Expected + "\"");
				}
			}
			return; // delegates get nothing from it
		}
		if (Found + 1 != Tokens.Includes.end() && (Found + 1)->Line < Header.Types.front().Line)
		{
			throw FReadError((Found + 1)->Line, "\"" + Expected + "\" must be the last include");
		}
	}
}

void ParseHeader(FHeader& Header, const FDefines& Defines)
{
	const FTokens Tokens = Tokenize(Header.Text, Defines);
	if (!Tokens.HasMarkup)
	{
		return;
	}
	FParser(Header, Tokens.Tokens).Run();
	if (!Header.Types.empty())
	{
		CheckInclude(Header, Tokens);
	}
	for (const FTypeDecl& Type : Header.Types)
	{
		if (Type.Info.Kind == ETypeKind::Interface && !Type.NativeBodyLine && Type.BodyLine)
		{
			throw FReadError(Type.Line, "the interface " + Type.Info.Name + " needs a class " + Type.Native + " in the same header");
		}
	}
}
