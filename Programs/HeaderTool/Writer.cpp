/*
 * Writes the C++ text that describes the marked types of one header: a header with the macros for
 * their bodies, a source with constant tables and function bodies, and a source for enumerations
 * that cannot be declared ahead. For the source, an FTypeWriter per type collects declarations,
 * table definitions and member functions in three strings and joins them at the end. Along the way
 * it notes in two shared sets which getters and headers its text needs, and these are printed in
 * front of the bodies. Header and source are written separately, so whatever one declares under a
 * condition the other must define under the same condition.
 */
#include "Writer.h"

#include <algorithm>
#include <set>

#include "Resolver.h"

namespace
{
	// Adds the quotes and nothing else, so the text must be escaped beforehand, as metadata values
	// from the token reader are.
	std::string Quote(const std::string& Escaped) { return "\"" + Escaped + "\""; }

	template<typename ElementType> std::string Number(const std::vector<ElementType>& List) { return std::to_string(List.size()); }

	// None stands in for an empty list, because the result is used as an expression and must not
	// be blank.
	std::string JoinFlags(const std::vector<std::string>& Flags, const char* None)
	{
		std::string Result;
		for (const std::string& Flag : Flags)
		{
			Result += (Result.empty() ? "" : " | ") + Flag;
		}
		return Result.empty() ? None : Result;
	}

	/** "int32 A, const FString& B" */
	std::string ParameterList(const FFunctionDecl& Function)
	{
		std::string Result;
		for (const FPropertyDecl& Parameter : Function.Parameters)
		{
			// FullText keeps const and references, so that the signature written here matches the
			// one in the game's header.
			Result += (Result.empty() ? "" : ", ") + Parameter.Type.FullText() + " " + Parameter.Name;
		}
		return Result;
	}

	/** "A, B", each with what stands in front of it. */
	std::string ArgumentList(const FFunctionDecl& Function, const std::string& Prefix)
	{
		std::string Result;
		for (const FPropertyDecl& Parameter : Function.Parameters)
		{
			Result += (Result.empty() ? "" : ", ") + Prefix + Parameter.Name;
		}
		return Result;
	}

	// Decides whether a function has a parameter structure at all. ParmsStruct, Pack and the
	// "&Parms" argument depend on the same answer; otherwise text would name a structure that was
	// not written.
	bool HasParms(const FFunctionDecl& Function) { return !Function.Parameters.empty() || !Function.Return.IsVoid(); }

	/** Writes the tables of one type: a structure of static constants that the type itself has befriended. */
	class FTypeWriter
	{
	public:
		// Getters and Includes belong to the caller and are shared by the writers of one header. A
		// writer serves for one call of Write, since its strings only grow.
		FTypeWriter(
			const FTypeDecl& InType, const FHeader& InHeader, const FTypeTable& InTypes, std::set<std::string>& InGetters, std::set<std::string>& InIncludes)
			: Type(InType)
			, Header(InHeader)
			, Types(InTypes)
			, Getters(InGetters)
			, Includes(InIncludes)
			, Tables(InType.Info.Getter() + "_Tables")
		{}

		std::string Write()
		{
			switch (Type.Info.Kind)
			{
			case ETypeKind::Class:
			case ETypeKind::Interface: Class(); break;
			case ETypeKind::Struct: Struct(); break;
			case ETypeKind::Enum: Enum(); break;
			default: Delegate(); break;
			}
			// The structure with its declarations comes first, then the definitions of its static
			// members, then the getter that uses them. Member functions of the type stand last.
			std::string Result = "\n// " + Type.Info.Name + "\n\nstruct " + Tables + "\n{\n" + Members + "};\n\n" + Definitions;
			// The generated getter builds the type on the first call and keeps the pointer in a
			// static variable. A delegate passes its package separately, because the row that
			// Function() writes has no column for it, unlike those of classes, structures and
			// enumerations.
			Result += "\nUField* " + Type.Info.Getter() + "()\n{\n\tstatic UField* Type;\n\tif (!Type)\n\t{\n\t\tType = ReflectedTypes::Build(" + Tables
				+ "::Type" + (IsDelegate() ? ", " + Quote(Header.Package) : "") + ");\n\t}\n\treturn Type;\n}\n";
			return Result + Functions;
		}

	private:
		const FTypeDecl& Type;
		const FHeader& Header;
		const FTypeTable& Types;
		std::set<std::string>& Getters; // functions of other types that the tables name
		std::set<std::string>& Includes; // headers of structures that are held by value
		const std::string Tables;
		std::string Members; // declarations inside the tables' structure
		std::string Definitions; // the tables
		std::string Functions; // members of the type itself
		// Numbers the tables of this type, so that their names Table0, Table1 and so on do not
		// clash.
		int NumArrays = 0;

		bool IsDelegate() const { return Type.Info.Kind == ETypeKind::Delegate || Type.Info.Kind == ETypeKind::MulticastDelegate; }
		bool IsInterface() const { return Type.Info.Kind == ETypeKind::Interface; }
		/** The C++ class that has the functions. */
		const std::string& Native() const { return IsInterface() ? Type.Native : Type.Info.Name; }

		// Naming a getter also records it, which is what gets it declared at the top of the
		// source. A type that was not found becomes "nullptr".
		std::string Getter(const FTypeInfo* Info)
		{
			if (!Info)
			{
				return "nullptr";
			}
			Getters.insert(Info->Getter());
			return "&" + Info->Getter();
		}

		/** Adds a table; returns its name, or null for an empty one. */
		std::string Array(const char* ElementType, const std::vector<std::string>& Elements)
		{
			// C++ has no arrays of length zero, so an empty list gets no table and a null pointer
			// takes its place.
			if (Elements.empty())
			{
				return "nullptr";
			}
			const std::string Name = "Table" + std::to_string(NumArrays++);
			const std::string Declaration = "[" + std::to_string(Elements.size()) + "]";
			// Declaration and definition carry the same length: three elements in the first table
			// give "Table0[3]" in both. Callers write the returned name into a row of another
			// table, so inner tables are added before outer ones.
			Members += std::string("\tstatic const ReflectedTypes::") + ElementType + " " + Name + Declaration + ";\n";
			const char* Storage = std::string_view(ElementType) == "FInterface" ? ""
																				: "constinit "; // offsets are folded, but not by the letter of the language
			Definitions += std::string(Storage) + "const ReflectedTypes::" + ElementType + " " + Tables + "::" + Name + Declaration + " = {\n";
			for (const std::string& Element : Elements)
			{
				Definitions += "\t{ " + Element + " },\n";
			}
			Definitions += "};\n";
			return Name;
		}

		// Writes the main table of the type. Its name is Type, which the getter in Write passes to
		// Build, so each kind of type calls this once.
		void Single(const char* TableType, const std::string& Values)
		{
			Members += std::string("\tstatic const ReflectedTypes::") + TableType + " Type;\n";
			Definitions += std::string("constinit const ReflectedTypes::") + TableType + " " + Tables + "::Type = {\n\t" + Values + "\n};\n";
		}

		// Returns just the name of the table. The length is lost with it, so callers write
		// Number(List) as a column of its own.
		std::string Meta(const FMetaList& List)
		{
			std::vector<std::string> Elements;
			for (const auto& [Key, Value] : List)
			{
				Elements.push_back(Quote(Key) + ", " + Quote(Value));
			}
			return Array("FMetaData", Elements);
		}

		// ---- Properties ----

		struct FPlace
		{
			// The defaults suit an element of a container, which starts at offset 0 and is no
			// array. Function() fills Offset and Size by position, so these two must stay first
			// and in this order.
			std::string Offset = "0";
			std::string Size;
			std::string ArrayDim = "1";
			std::string SetBit = "nullptr";
		};

		// Returns one row of a property table. For containers it calls itself for the inner types
		// and places their rows in a table of their own, so nested containers come out as nested
		// tables. The order of the columns must match ReflectedTypes::FProperty.
		std::string Property(
			const std::string& Name, const FResolvedType& Resolved, const FPlace& Place, const std::string& RepNotify, const FMetaList& MetaData)
		{
			if (Resolved.Type && Resolved.Kind == "Struct")
			{
				// The written text uses sizeof and offsetof, which need the complete structure, so
				// its header is included. For other described types the declared getter is what
				// the row names.
				Includes.insert(Resolved.Type->Header);
			}
			std::vector<std::string> Inner;
			for (const FResolvedType& Element : Resolved.Inner)
			{
				FPlace ElementPlace;
				ElementPlace.Size = "sizeof(" + Element.Text + ")";
				// Inner is empty while the first element of a map is handled: Counts gives
				// Counts_Key, then Counts_Value. Elements of other containers keep the property's
				// name.
				const char* Suffix = Resolved.Kind != "Map" ? "" : Inner.empty() ? "_Key" : "_Value";
				Inner.push_back(Property(Name + Suffix, Element, ElementPlace, "", {}));
			}
			const std::string InnerTable = Array("FProperty", Inner);
			return Quote(Name) + ", " + JoinFlags(Resolved.Flags, "CPF_None") + ", " + Place.Offset + ", " + Place.Size + ", " + Place.ArrayDim
				+ ", ReflectedTypes::EPropertyKind::" + Resolved.Kind + ", " + Getter(Resolved.Type) + ", " + InnerTable + ", " + Place.SetBit + ", "
				+ (RepNotify.empty() ? "nullptr" : Quote(RepNotify)) + ", " + Meta(MetaData) + ", " + Number(MetaData);
		}

		std::string Properties()
		{
			const std::string& Owner = Type.Info.Name;
			std::vector<std::string> Elements;
			for (const FPropertyDecl& Property : Type.Properties)
			{
				// The owner's name is the scope in which the resolver looks up delegates that are
				// declared inside the class.
				const FResolvedType Resolved = FResolver(Types).Resolve(Property, Owner);
				const std::string Member = Owner + "::" + Property.Name;
				FPlace Place;
				// A bit-field has neither an address nor a size of its own, so offsetof and sizeof
				// do not compile for it. The row gets the size of its declared type and a function
				// that sets the bit in a given container.
				if (Property.IsBit)
				{
					Place.Size = "sizeof(" + Resolved.Text + ")";
					Place.SetBit = "&SetBit_" + Property.Name;
					Members += "\tstatic void SetBit_" + Property.Name + "(void* Container) { static_cast<" + Owner + "*>(Container)->" + Property.Name
						+ " = 1; }\n";
				}
				else
				{
					Place.Offset = "offsetof(" + Owner + ", " + Property.Name + ")";
					Place.Size = "sizeof(" + Member + ")";
				}
				if (Property.IsArray)
				{
					// The size is that of one element and the compiler works out the count: for
					// int32 A[4] that is 4 and 16 / 4 = 4.
					Place.Size = "sizeof(" + Member + "[0])";
					Place.ArrayDim = "sizeof(" + Member + ") / sizeof(" + Member + "[0])";
				}
				const bool IsDeprecated = Property.Name.ends_with("_DEPRECATED");
				// The suffix has 11 characters: Speed_DEPRECATED is described as Speed. Member and
				// Place keep the full name, because that is what the C++ class contains.
				const std::string Name = IsDeprecated ? Property.Name.substr(0, Property.Name.size() - 11) : Property.Name;
				// The loop variable hides the method of the same name, hence this->.
				Elements.push_back(this->Property(Name, Resolved, Place, Property.RepNotify, Property.Meta));
			}
			return Array("FProperty", Elements);
		}

		// ---- Functions ----

		/** Parms: the structure that holds the parameters; its members have their names. */
		std::string Function(const FFunctionDecl& Function, const std::string& Parms, const std::string& Invoke, const std::string& Validate)
		{
			// Builds one row of a function table, for a function of a class or for the signature
			// of a delegate. Parameters become properties whose places are measured in the
			// structure named by Parms, with the return value last.
			std::vector<std::string> Elements;
			std::vector<std::string> Flags = Function.Flags;
			const auto Add = [&](const std::string& Name, const FResolvedType& Resolved, const FMetaList& MetaData)
			{ Elements.push_back(Property(Name, Resolved, { "offsetof(" + Parms + ", " + Name + ")", "sizeof(" + Parms + "::" + Name + ")" }, "", MetaData)); };
			bool HasOut = false;
			for (const FPropertyDecl& Parameter : Function.Parameters)
			{
				FPropertyDecl Complete = Parameter;
				// Works on a copy, since the declaration itself stays as it was read.
				Complete.Flags.insert(Complete.Flags.begin(), "CPF_Parm");
				if (Parameter.Type.IsConst)
				{
					Complete.Flags.push_back("CPF_ConstParm");
				}
				// "const FString&" gets CPF_ConstParm and CPF_ReferenceParm, and "FString&" gets
				// CPF_OutParm. If the specifiers have already set CPF_ReferenceParm, the second
				// branch adds CPF_OutParm to it for a writable reference.
				if (Parameter.Type.IsReference && !Parameter.HasFlag("CPF_ReferenceParm"))
				{
					Complete.Flags.push_back(Parameter.IsOut() ? "CPF_OutParm" : "CPF_ReferenceParm");
				}
				else if (Parameter.IsOut())
				{
					Complete.Flags.push_back("CPF_OutParm");
				}
				// Counts parameters alone; the return value carries CPF_OutParm below without
				// setting FUNC_HasOutParms.
				HasOut |= Parameter.IsOut();
				Add(Parameter.Name, FResolver(Types).Resolve(Complete, Scope()), Parameter.Meta);
			}
			if (!Function.Return.IsVoid())
			{
				FResolvedType Resolved = FResolver(Types).Resolve(Function.Return, Scope());
				// The return value has no declaration of its own with flags, so its three flags
				// are put in front of those from the resolver.
				Resolved.Flags.insert(Resolved.Flags.begin(), { "CPF_Parm", "CPF_OutParm", "CPF_ReturnParm" });
				Add("ReturnValue", Resolved, {});
			}
			// These flags follow from the C++ declaration rather than from specifiers. FUNC_Final
			// is for functions that are neither virtual nor events, and delegates do not get it.
			for (const auto& [Condition, Flag] : { std::pair(HasOut, "FUNC_HasOutParms"), std::pair(Function.IsConst, "FUNC_Const"),
					 std::pair(Function.IsStatic, "FUNC_Static"), std::pair(!Function.IsVirtual && !Function.IsEvent() && !IsDelegate(), "FUNC_Final") })
			{
				if (Condition)
				{
					Flags.push_back(Flag);
				}
			}
			const std::string Table = Array("FProperty", Elements);
			// Without elements there is no parameter structure to measure, so the size is a plain
			// 0.
			return Quote(Function.Name) + ", " + JoinFlags(Flags, "FUNC_None") + ", " + (Elements.empty() ? "0" : "sizeof(" + Parms + ")") + ", " + Table + ", "
				+ Number(Elements) + ", " + Number(Function.Meta) + ", " + Meta(Function.Meta) + ", " + Invoke + ", " + Validate;
		}

		/** Where names of delegates are looked up. */
		std::string Scope() const
		{
			// For AFoo::FOnChanged this is AFoo, the class around the delegate; a name without
			// "::" is its own scope.
			const size_t Colon = Type.Info.Name.rfind("::");
			return Colon == std::string::npos ? Type.Info.Name : Type.Info.Name.substr(0, Colon);
		}

		std::string ParmsType(const FFunctionDecl& Function) const { return "FParms_" + Function.Name; }

		void ParmsStruct(const FFunctionDecl& Function)
		{
			// The members stand in the order of the parameters with ReturnValue last. Pack
			// initializes them by position, so a different order here would hand over the wrong
			// values.
			Members += "\tstruct " + ParmsType(Function) + "\n\t{\n";
			for (const FPropertyDecl& Parameter : Function.Parameters)
			{
				Members += "\t\t" + FResolver(Types).Resolve(Parameter.Type, Scope()).Text + " " + Parameter.Name + ";\n";
			}
			if (!Function.Return.IsVoid())
			{
				Members += "\t\t" + FResolver(Types).Resolve(Function.Return, Scope()).Text + " ReturnValue;\n";
			}
			Members += "\t};\n";
		}

		/** A static function that unpacks a parameter block and makes the call. */
		std::string Thunk(const FFunctionDecl& Function, const char* Prefix, const std::string& Target, bool IsValidation)
		{
			// For Hit(int32 A) the thunk is Invoke_Hit(UObject* Object, void* Parms), which casts
			// Parms to FParms_Hit and calls the target with P.A. With IsValidation it returns the
			// bool of the target and leaves the function's own return value alone.
			const std::string Name = Prefix + Function.Name;
			const std::string Arguments = ArgumentList(Function, "P.");
			const bool HasReturn = !Function.Return.IsVoid() && !IsValidation;
			std::string Body;
			// P is written only where the call uses it. A function with neither parameters nor
			// return value has no structure that could be named.
			if (!Arguments.empty() || HasReturn)
			{
				Body += "\t\t" + ParmsType(Function) + "& P = *static_cast<" + ParmsType(Function) + "*>(Parms);\n";
			}
			std::string Call = std::string(IsValidation ? "return " : HasReturn ? "P.ReturnValue = " : "");
			if (Function.IsStatic)
			{
				Call += Native() + "::" + Target;
			}
			else if (IsInterface())
			{
				Body += "\t\t" + Native() + "* Self = ReflectedTypes::NativeInterface<" + Native() + ">(Object);\n";
				Body += std::string("\t\tif (!Self)\n\t\t{\n\t\t\treturn") + (IsValidation ? " false" : "") + ";\n\t\t}\n";
				Call += "Self->" + Target;
			}
			else
			{
				Call += "static_cast<" + Native() + "*>(Object)->" + Target;
			}
			Members += std::string("\tstatic ") + (IsValidation ? "bool " : "void ") + Name + "(UObject* Object, void* Parms)\n\t{\n" + Body + "\t\t" + Call
				+ "(" + Arguments + ");\n\t}\n";
			return "&" + Name;
		}

		/** A static function that lets the function's own thunk read the parameter block. */
		std::string CustomThunk(const FFunctionDecl& Function)
		{
			// The frame gets the function, looked up by name in the class, and the parameter
			// block. The exec function takes its arguments from that frame and writes its result
			// to the address that the frame supplies.
			const std::string Name = "Invoke_" + Function.Name;
			Members += "\tstatic void " + Name + "(UObject* Object, void* Parms)\n\t{\n\t\tFFrame Stack(Object, " + Native()
				+ "::StaticClass()->FindFunctionByName(TEXT(\"" + Function.Name + "\")), Parms);\n\t\t" + Native() + "::exec" + Function.Name
				+ "(Object, Stack, Stack.GetReturnValue());\n\t}\n";
			return "&" + Name;
		}

		std::string FunctionTable()
		{
			std::vector<std::string> Elements;
			for (const FFunctionDecl& Function : Type.Functions)
			{
				// The same condition as in Pack and Function(): the structure is written exactly
				// when their text refers to it.
				if (HasParms(Function))
				{
					ParmsStruct(Function);
				}
				// A custom thunk takes precedence. Otherwise a native function is called directly,
				// or through X_Implementation if the tool writes X itself; calling X there would
				// go back into the dispatching body. Functions without native code keep "nullptr".
				std::string Invoke = "nullptr";
				std::string Validate = "nullptr";
				if (Function.HasCustomThunk)
				{
					Invoke = CustomThunk(Function);
				}
				else if (Function.HasFlag("FUNC_Native"))
				{
					Invoke = Thunk(Function, "Invoke_", Function.HasImplementation() ? Function.Name + "_Implementation" : Function.Name, false);
				}
				// Does not depend on the choice above: a function with a custom thunk can have a
				// validation too.
				if (Function.HasFlag("FUNC_NetValidate"))
				{
					Validate = Thunk(Function, "Validate_", Function.Name + "_Validate", true);
				}
				Elements.push_back(this->Function(Function, ParmsType(Function), Invoke, Validate));
				// Events have their bodies written here, since the game's code supplies at most
				// X_Implementation. For an interface the static Execute_X does the dispatching.
				if (Function.IsEvent())
				{
					IsInterface() ? InterfaceEvent(Function) : Event(Function);
				}
			}
			return Array("FFunction", Elements);
		}

		/** "FParms Parms{ A, B };" and what follows the call. */
		std::string Pack(const FFunctionDecl& Function) const
		{
			// For parameters A and B this is "FParms_Hit Parms{ A, B };" with the tables'
			// structure in front. ReturnValue gets no initializer and is therefore
			// value-initialized.
			return HasParms(Function) ? Tables + "::" + ParmsType(Function) + " Parms{ " + ArgumentList(Function, "") + " };\n" : "";
		}

		std::string Unpack(const FFunctionDecl& Function, const std::string& Indent) const
		{
			// Out parameters are written back before the return statement, which would cut them
			// off. Parms is a local variable of the generated function, so its values can be moved
			// out.
			std::string Result;
			for (const FPropertyDecl& Parameter : Function.Parameters)
			{
				if (Parameter.IsOut())
				{
					Result += Indent + Parameter.Name + " = std::move(Parms." + Parameter.Name + ");\n";
				}
			}
			return Result + (Function.Return.IsVoid() ? "" : Indent + "return std::move(Parms.ReturnValue);\n");
		}

		/** The function itself: a remote call goes through ProcessEvent, an event to content's body if there is one. */
		void Event(const FFunctionDecl& Function)
		{
			// "Parms" must be the name that Pack declares; without a structure the call gets a
			// null pointer.
			const std::string Parms = HasParms(Function) ? "&Parms" : "nullptr";
			std::string Body = "\tstatic const FName Name(TEXT(\"" + Function.Name + "\"));\n";
			// A remote call does not look for content's body or call X_Implementation here. It
			// hands the packed parameters to CallEvent, and nothing is read back from them.
			if (Function.IsRemote())
			{
				Body += (HasParms(Function) ? "\t" + Pack(Function) : "") + "\tReflectedTypes::CallEvent(this, FindFunctionChecked(Name), " + Parms + ");\n";
			}
			else
			{
				// Content's body comes first. If there is none, the call goes to X_Implementation,
				// or without one returns an empty value; a void event then does nothing.
				Body += "\tif (UFunction* Body = ReflectedTypes::FindContentBody(this, Name))\n\t{\n";
				Body += ContentCall("this", Function, Parms);
				Body += "\t}\n";
				if (Function.HasImplementation())
				{
					Body += std::string("\t") + (Function.Return.IsVoid() ? "" : "return ") + Function.Name + "_Implementation(" + ArgumentList(Function, "")
						+ ");\n";
				}
				else if (!Function.Return.IsVoid())
				{
					Body += "\treturn {};\n";
				}
			}
			// The definition stands outside the class, so it repeats const but not static or
			// virtual, which C++ allows only inside.
			Functions += "\n" + Function.Return.FullText() + " " + Native() + "::" + Function.Name + "(" + ParameterList(Function) + ")"
				+ (Function.IsConst ? " const" : "") + "\n{\n" + Body + "}\n";
		}

		std::string ContentCall(const std::string& Object, const FFunctionDecl& Function, const std::string& Parms) const
		{
			// The return, plain or with the value from Unpack, ends the generated function.
			// Without it a call that content has handled would run on into the native body below.
			return (HasParms(Function) ? "\t\t" + Pack(Function) : "") + "\t\tReflectedTypes::CallEvent(" + Object + ", Body, " + Parms + ");\n"
				+ Unpack(Function, "\t\t") + (Function.Return.IsVoid() ? "\t\treturn;\n" : "");
		}

		/** Execute_X, which takes any object, and the default body of X_Implementation. */
		void InterfaceEvent(const FFunctionDecl& Function)
		{
			// Up to three functions come out of one event: the static Execute_X, X itself, which
			// refuses to be called, and a default X_Implementation. NativeBody and
			// DeclareImplementations write declarations with the same signatures.
			const std::string Return = Function.Return.FullText();
			const std::string Const = Function.IsConst ? " const" : "";
			const std::string Parameters = ParameterList(Function);
			const std::string Parms = HasParms(Function) ? "&Parms" : "nullptr";
			const std::string Default = Function.Return.IsVoid() ? "" : "\treturn {};\n";

			std::string Body = "\tstatic const FName Name(TEXT(\"" + Function.Name + "\"));\n";
			Body += "\tif (UFunction* Body = ReflectedTypes::FindContentBody(O, Name))\n\t{\n" + ContentCall("O", Function, Parms) + "\t}\n";
			if (Function.HasImplementation())
			{
				Body += "\tif (" + Native() + "* Self = ReflectedTypes::NativeInterface<" + Native() + ">(O))\n\t{\n\t\treturn Self->" + Function.Name
					+ "_Implementation(" + ArgumentList(Function, "") + ");\n\t}\n";
			}
			// Execute_X is static and cannot be const itself, so the const of the function moves
			// to the object parameter.
			Functions += "\n" + Return + " " + Native() + "::Execute_" + Function.Name + "(" + (Function.IsConst ? "const " : "") + "UObject* O"
				+ (Parameters.empty() ? "" : ", " + Parameters) + ")\n{\n" + Body + Default + "}\n";

			// Calling it on the I part would pass by content's body.
			Functions += "\n" + Return + " " + Native() + "::" + Function.Name + "(" + Parameters + ")" + Const
				+ "\n{\n\tReflectedTypes::RefuseDirectCall(TEXT(\"" + Native() + "::" + Function.Name + "\"));\n" + Default + "}\n";
			if (Function.HasImplementation() && !Type.Declares(Function.Name + "_Implementation"))
			{
				Functions += "\n" + Return + " " + Native() + "::" + Function.Name + "_Implementation(" + Parameters + ")" + Const + "\n{\n" + Default + "}\n";
			}
		}

		// ---- Types ----

		std::vector<std::string> Interfaces()
		{
			std::vector<std::string> Elements;
			for (const std::string& Base : Type.Bases)
			{
				const FTypeInfo* Interface = Base.size() > 1 && Base[0] == 'I' && !IsInterface() ? Types.Find("U" + Base.substr(1)) : nullptr;
				if (Interface && Interface->Kind == ETypeKind::Interface)
				{
					Elements.push_back(Getter(Interface) + ", REFLECTED_INTERFACE_OFFSET(" + Type.Info.Name + ", " + Base + ")");
				}
			}
			return Elements;
		}

		std::string Construct()
		{
			if (IsInterface())
			{
				return "nullptr";
			}
			// A legacy body without a default constructor takes the initializer even if the class
			// declares no such constructor, because ClassBody then declares one. Both conditions
			// have to change together.
			const bool TakesInitializer = Type.HasInitializerConstructor || (Type.IsLegacyBody && !Type.HasDefaultConstructor);
			// Constructs the object in memory that already exists. The default form has no
			// parentheses on purpose of effect: "new T()" could zero the memory first for a class
			// without its own constructor, "new T" does not.
			Members += "\tstatic void Construct(const FObjectInitializer& Initializer)\n\t{\n\t\t::new (static_cast<void*>(Initializer.GetObj())) "
				+ Type.Info.Name + (TakesInitializer ? "(Initializer)" : "") + ";\n\t}\n";
			return "&Construct";
		}

		void Class()
		{
			std::vector<std::string> Flags = { "CLASS_Native" };
			Flags.insert(Flags.end(), Type.Flags.begin(), Type.Flags.end());
			if (IsInterface())
			{
				Flags.insert(Flags.end(), { "CLASS_Interface", "CLASS_Abstract" });
			}
			const std::string& Name = Type.Info.Name;
			// These calls add to Members and Definitions and return names for the row below. They
			// run as statements, so the numbering of the tables follows this order.
			const std::string Constructor = Construct();
			const std::string PropertyList = Properties();
			const std::string FunctionList = FunctionTable();
			const std::vector<std::string> InterfaceList = Interfaces();
			const std::string InterfaceTable = Array("FInterface", InterfaceList);
			const std::string MetaTable = Meta(Type.Meta);
			// The columns must match ReflectedTypes::FClass one for one. The described name drops
			// the prefix letter, so AFoo becomes "Foo". A base, an outer class or a configuration
			// name that is missing becomes "nullptr".
			Single("FClass",
				Quote(Name.substr(1)) + ", " + Quote(Header.Package) + ", sizeof(" + Name + "), alignof(" + Name + "), " + JoinFlags(Flags, "CLASS_None")
					+ ",\n\t" + Getter(Types.Find(Type.Info.Base)) + ", " + Getter(Types.Find(Type.Within)) + ", "
					+ (Type.ConfigName.empty() ? "nullptr" : Quote(Type.ConfigName)) + ", " + Constructor + ", "
					+ (Type.HasReferencedObjects ? "&" + Name + "::AddReferencedObjects" : "nullptr") + ",\n\t" + InterfaceTable + ", " + PropertyList + ", "
					+ FunctionList + ", " + MetaTable + ", " + Number(InterfaceList) + ", " + Number(Type.Properties) + ", " + Number(Type.Functions) + ", "
					+ Number(Type.Meta));
			// StaticClass is declared by the macro for the class body; a type without that macro
			// has no declaration to define.
			if (!Type.IsNoExport())
			{
				Functions += "\nUClass* " + Name + "::StaticClass()\n{\n\treturn static_cast<UClass*>(" + Type.Info.Getter() + "());\n}\n";
			}
		}

		void Struct()
		{
			// STRUCT_Native is in the list from the start, so the empty fallback for JoinFlags
			// below is not used.
			std::vector<std::string> Flags = { "STRUCT_Native" };
			Flags.insert(Flags.end(), Type.Flags.begin(), Type.Flags.end());
			const std::string& Name = Type.Info.Name;
			const std::string PropertyList = Properties();
			const std::string MetaTable = Meta(Type.Meta);
			Single("FStruct",
				Quote(Name.substr(1)) + ", " + Quote(Header.Package) + ", sizeof(" + Name + "), alignof(" + Name + "), " + JoinFlags(Flags, "") + ",\n\t"
					+ Getter(Types.Find(Type.Info.Base)) + ", &ReflectedTypes::StructOps<" + Name + ">, " + PropertyList + ", " + MetaTable + ", "
					+ Number(Type.Properties) + ", " + Number(Type.Meta));
			// A structure without a body macro has no StaticStruct, so the getter is reached
			// through a specialization of TBaseStructure. GeneratedHeader declares whichever of
			// the two applies.
			const std::string Owner = Type.IsNoExport() ? "TBaseStructure<" + Name + ">::Get" : Name + "::StaticStruct";
			Functions += "\nUScriptStruct* " + Owner + "()\n{\n\treturn static_cast<UScriptStruct*>(" + Type.Info.Getter() + "());\n}\n";
		}

		void Enum()
		{
			std::vector<std::string> Elements;
			// The prefix that the enumerators need in C++: the type for a scoped enumeration, the
			// namespace for a namespaced one, nothing for a regular one. The value is left to the
			// compiler as int64(EFoo::A).
			const std::string Scope = Type.Form == EEnumForm::Scoped ? Type.CppType + "::" : Type.Form == EEnumForm::Namespaced ? Type.Info.Name + "::" : "";
			for (const FEnumeratorDecl& Enumerator : Type.Enumerators)
			{
				Elements.push_back(
					Quote(Enumerator.Name) + ", int64(" + Scope + Enumerator.Name + "), " + Meta(Enumerator.Meta) + ", " + Number(Enumerator.Meta));
			}
			const std::string Table = Array("FEnumerator", Elements);
			const char* Form = Type.Form == EEnumForm::Scoped ? "Scoped" : Type.Form == EEnumForm::Namespaced ? "Namespaced" : "Regular";
			const std::string MetaTable = Meta(Type.Meta);
			Single("FEnum",
				Quote(Type.Info.Name) + ", " + Quote(Type.CppType) + ", " + Quote(Header.Package) + ", ReflectedTypes::EEnumForm::" + Form + ", "
					+ (Type.HasFlag("Flags") ? "true" : "false") + ", " + Table + ", " + MetaTable + ", " + Number(Type.Enumerators) + ", "
					+ Number(Type.Meta));
		}

		// The first function of a delegate holds its signature, so there must be one. Its
		// parameters are measured in FParms of the delegate's own class, and there is nothing to
		// invoke or validate.
		void Delegate() { Single("FFunction", Function(Type.Functions[0], Type.Info.Name + "::FParms", "nullptr", "nullptr")); }
	};

	/** Scoped enumerations and those with a given width can be declared before their header defines them. */
	bool IsForwardDeclarable(const FTypeDecl& Type) { return Type.Form == EEnumForm::Scoped || !Type.Underlying.empty(); }

	// The getter returns the general UField*, so the specialization casts it to the type that
	// callers of StaticEnum expect.
	std::string StaticEnumDefinition(const FTypeDecl& Type)
	{
		return "\ntemplate <>\nDLLEXPORT UEnum* StaticEnum<" + Type.CppType + ">()\n{\n\treturn static_cast<UEnum*>(" + Type.Info.Getter() + "());\n}\n";
	}
}

FHeaderWriter::FHeaderWriter(const FHeader& InHeader, const FTypeTable& InTypes, std::string InModule)
	: Header(InHeader)
	, Types(InTypes)
	, Module(std::move(InModule))
{}

std::string FHeaderWriter::GeneratedSource() const
{
	// Writing the bodies fills both sets, which the text prints ahead of the bodies; that is why
	// Body is built first and added last. The sets are sorted and free of duplicates, so the same
	// input gives the same text.
	std::set<std::string> Getters;
	std::set<std::string> Includes;
	std::string Body;
	std::string List;
	for (const FTypeDecl& Type : Header.Types)
	{
		Body += FTypeWriter(Type, Header, Types, Getters, Includes).Write();
		// The other enumerations get their StaticEnum from SharedSource; defining it here as well
		// would give two definitions.
		if (Type.Info.Kind == ETypeKind::Enum && IsForwardDeclarable(Type))
		{
			Body += StaticEnumDefinition(Type);
		}
		// The list at the end takes the address of this getter, so it is declared even if no table
		// mentions it.
		Getters.insert(Type.Info.Getter());
		List += (List.empty() ? "" : ", ") + ("&" + Type.Info.Getter());
	}
	// The header itself is included first in any case.
	Includes.erase(Header.Include);

	std::string Result = "// Written by the header tool.\n\n#include \"" + Header.Include + "\"\n#include \"UObject/GeneratedCpp.h\"\n";
	for (const std::string& Include : Includes)
	{
		Result += "#include \"" + Include + "\"\n";
	}
	// The tables and thunks name members that may be marked as deprecated, which is no reason for
	// a warning here. The pop at the very end closes this push.
	Result += "\n#pragma GCC diagnostic push\n#pragma GCC diagnostic ignored \"-Wdeprecated-declarations\"\n\n";
	for (const std::string& Getter : Getters)
	{
		Result += "DLLEXPORT UField* " + Getter + "();\n";
	}
	const std::string Name = Module + "_" + Header.Name;
	// The registration object receives the package, the addresses of the getters and their count.
	// List has one entry for each type, so the count matches the array.
	Result += Body + "\nstatic constinit const ReflectedTypes::FTypeGetter Z_Types_" + Name + "[] = { " + List + " };\n"
		+ "static const ReflectedTypes::FRegistration Z_Registration_" + Name + "(" + Quote(Header.Package) + ", Z_Types_" + Name + ", "
		+ std::to_string(Header.Types.size()) + ");\n\n#pragma GCC diagnostic pop\n";
	return Result;
}

std::string FHeaderWriter::SharedSource() const
{
	std::string Result;
	for (const FTypeDecl& Type : Header.Types)
	{
		// Picks what GeneratedSource leaves out: enumerations that are neither scoped nor given a
		// width. The result is empty if the header has none, so no lone #include is returned.
		if (Type.Info.Kind == ETypeKind::Enum && !IsForwardDeclarable(Type))
		{
			Result += "DLLEXPORT UField* " + Type.Info.Getter() + "();" + StaticEnumDefinition(Type);
		}
	}
	return Result.empty() ? "" : "#include \"UObject/Class.h\"\n" + Result;
}

namespace
{
	/** One macro, its lines joined for the preprocessor. */
	std::string BodyMacro(const std::string& FileId, uint32_t Line, const std::vector<std::string>& Lines)
	{
		std::string Result = "\n#define " + FileId + "_" + std::to_string(Line) + "_GENERATED_BODY";
		for (const std::string& Text : Lines)
		{
			// The backslash goes in front of each line rather than behind it, so the last line has
			// none and the macro ends there.
			Result += " \\\n\t" + Text;
		}
		return Result + "\n";
	}

	/** Declares X_Implementation and X_Validate where the class does not do it itself. */
	void DeclareImplementations(const FTypeDecl& Type, std::vector<std::string>& Lines)
	{
		for (const FFunctionDecl& Function : Type.Functions)
		{
			const std::string Parameters = "(" + ParameterList(Function) + ")";
			// If the class declares the function itself, a second declaration would not compile.
			// The generated one is virtual, so derived classes can override it.
			if (Function.HasImplementation() && !Type.Declares(Function.Name + "_Implementation"))
			{
				Lines.push_back(
					"virtual " + Function.Return.FullText() + " " + Function.Name + "_Implementation" + Parameters + (Function.IsConst ? " const;" : ";"));
			}
			if (Function.HasFlag("FUNC_NetValidate") && !Type.Declares(Function.Name + "_Validate"))
			{
				Lines.push_back("virtual bool " + Function.Name + "_Validate" + Parameters + ";");
			}
		}
	}

	/** The generated functions stand in front of the class's own delegates, and may take them. */
	void DeclareDelegates(const std::string& Class, const FHeader& Header, std::vector<std::string>& Lines)
	{
		// The order follows EAccess, whose value is the index.
		static constexpr const char* Access[] = { "public: ", "protected: ", "private: " };
		for (const FTypeDecl& Type : Header.Types)
		{
			// The colons are part of the comparison, so for AFoo the delegates of AFooBar are
			// passed over.
			if (Type.Info.Name.starts_with(Class + "::"))
			{
				// Size + 2 skips the class and the colons: from AFoo::FOnChanged, 4 + 2 = 6
				// characters go and FOnChanged remains. It is declared with the access that the
				// class gives it.
				Lines.push_back(Access[int(Type.Access)] + ("class " + Type.Info.Name.substr(Class.size() + 2)) + ";");
			}
		}
		Lines.push_back("public:");
	}

	std::vector<std::string> ClassBody(const FTypeDecl& Type, const FHeader& Header, const FTypeTable& Types)
	{
		const std::string& Name = Type.Info.Name;
		// The tables use offsetof, sizeof and calls on members that may be private, so their
		// structure has to be a friend.
		std::vector<std::string> Lines = { "friend struct " + Type.Info.Getter() + "_Tables;" };
		DeclareDelegates(Name, Header, Lines);
		Lines.insert(Lines.end(),
			{ "using Super = " + Type.Info.Base + ";", "using ThisClass = " + Name + ";", "DLLEXPORT static UClass* StaticClass();",
				"static constexpr EClassFlags StaticClassFlags = EClassFlags(" + JoinFlags(Type.Flags, "CLASS_None") + ");",
				"static const TCHAR* StaticPackage() { return TEXT(\"" + Header.Package + "\"); }" });
		if (Type.Info.Kind == ETypeKind::Class)
		{
			DeclareImplementations(Type, Lines);
			if (!Type.Within.empty() && !Type.Declares("GetOuter" + Type.Within))
			{
				// "class" in front of the name lets the line compile even if the outer class has
				// not been declared yet.
				Lines.push_back("class " + Type.Within + "* GetOuter" + Type.Within + "() const { return (class " + Type.Within + "*)GetOuter(); }");
			}
			const bool HasInterface = std::any_of(Type.Bases.begin(), Type.Bases.end(),
				[&](const std::string& Base)
				{
					const FTypeInfo* Interface = Base[0] == 'I' ? Types.Find("U" + Base.substr(1)) : nullptr;
					return Interface && Interface->Kind == ETypeKind::Interface;
				});
			if (HasInterface && !Type.Declares("_getUObject"))
			{
				Lines.push_back("virtual UObject* _getUObject() const override { return const_cast<" + Name + "*>(this); }");
			}
		}
		// Declares the constructor that Construct() calls for such a class; its definition has to
		// come from the game's code.
		if (Type.IsLegacyBody && !Type.HasInitializerConstructor && !Type.HasDefaultConstructor)
		{
			Lines.push_back(Name + "(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());");
		}
		// Sets the access for what follows the macro in the class: public after a legacy body,
		// private after the other one.
		Lines.push_back(Type.IsLegacyBody ? "public:" : "private:");
		return Lines;
	}

	/** The I part of an interface. */
	std::vector<std::string> NativeBody(const FTypeDecl& Type, const FHeader& Header)
	{
		// The tables are named after the U part, but their thunks call functions of this class, so
		// it befriends them too.
		std::vector<std::string> Lines = { "friend struct " + Type.Info.Getter() + "_Tables;" };
		DeclareDelegates(Type.Native, Header, Lines);
		Lines.insert(Lines.end(), { "using UClassType = " + Type.Info.Name + ";", "using ThisClass = " + Type.Native + ";" });
		if (!Type.Declares("~" + Type.Native))
		{
			Lines.push_back("virtual ~" + Type.Native + "() = default;");
		}
		if (!Type.Declares("_getUObject"))
		{
			Lines.push_back("virtual UObject* _getUObject() const { return nullptr; }");
		}
		for (const FFunctionDecl& Function : Type.Functions)
		{
			if (Function.IsEvent())
			{
				const std::string Parameters = ParameterList(Function);
				Lines.push_back("static " + Function.Return.FullText() + " Execute_" + Function.Name + "(" + (Function.IsConst ? "const " : "") + "UObject* O"
					+ (Parameters.empty() ? "" : ", " + Parameters) + ");");
			}
		}
		DeclareImplementations(Type, Lines);
		Lines.push_back("private:");
		return Lines;
	}
}

std::string FHeaderWriter::GeneratedHeader() const
{
	// BodyMacro puts this identifier in front of the line number, and CURRENT_FILE_ID hands it to
	// the macros in the header. It is undefined first, because another generated header included
	// earlier has set it as well.
	const std::string FileId = "FID_" + Module + "_" + Header.Name;
	std::string Result = "// Written by the header tool.\n#pragma once\n\n#include \"UObject/ObjectMacros.h\"\n#include \"UObject/ScriptDelegates.h\"\n\n"
						 "#undef CURRENT_FILE_ID\n#define CURRENT_FILE_ID "
		+ FileId + "\n";
	for (const FTypeDecl& Type : Header.Types)
	{
		if (Type.Info.Kind == ETypeKind::Enum && IsForwardDeclarable(Type))
		{
			const std::string Width = Type.Underlying.empty() ? "" : " : " + Type.Underlying;
			// ENetRole::Type gives "Type". Without a colon rfind returns npos, and npos + 1 wraps
			// to 0, so the whole name is kept.
			const std::string Name = Type.CppType.substr(Type.CppType.rfind(':') + 1);
			// A declaration ahead of the definition must agree with it in form and width, so both
			// are repeated as written. A namespaced enumeration has to be declared inside its
			// namespace.
			Result += Type.Form == EEnumForm::Namespaced
				? "\nnamespace " + Type.Info.Name + " { enum " + Name + Width + "; }\n"
				: "\nenum " + std::string(Type.Form == EEnumForm::Scoped ? "class " : "") + Type.CppType + Width + ";\n";
			Result += "template <> DLLEXPORT UEnum* StaticEnum<" + Type.CppType + ">();\n";
			if (Type.Form == EEnumForm::Scoped)
			{
				Result += "template <> struct TIsUEnumClass<" + Type.CppType + "> { enum { Value = true }; };\n";
			}
		}
		else if (Type.Info.Kind == ETypeKind::Struct && Type.IsNoExport())
		{
			Result += "\ntemplate <> struct TBaseStructure<" + Type.Info.Name + "> { static UScriptStruct* Get(); };\n";
		}
		else if (Type.Info.Kind == ETypeKind::Struct)
		{
			std::vector<std::string> Lines = { "friend struct " + Type.Info.Getter() + "_Tables;", "DLLEXPORT static UScriptStruct* StaticStruct();" };
			// Without a described base there is nothing that Super could name.
			if (!Type.Info.Base.empty())
			{
				Lines.push_back("using Super = " + Type.Info.Base + ";");
			}
			Result += BodyMacro(FileId, Type.BodyLine, Lines);
		}
		else if (Type.Info.Kind == ETypeKind::Class || Type.Info.Kind == ETypeKind::Interface)
		{
			// The two parts of an interface have separate macros at their own lines; a line of 0
			// means that there is no such body and no macro is written.
			if (Type.BodyLine)
			{
				Result += BodyMacro(FileId, Type.BodyLine, ClassBody(Type, Header, Types));
			}
			if (Type.NativeBodyLine)
			{
				Result += BodyMacro(FileId, Type.NativeBodyLine, NativeBody(Type, Header));
			}
		}
	}
	return Result;
}
