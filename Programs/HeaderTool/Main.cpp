// Reads the reflection markup of a module's headers and writes the code that describes its types.
//
// HeaderTool --module NAME --out DIR --headers FILE --sources FILE --units N [--root DIR]... [--types FILE]...
//   --headers, --sources  files that name one file on each line
//   --units   number of shared units for the tables that no source includes itself
//   --root    folders of the module, each with Public/ and Private/; the include paths begin there
//   --types   lists that the modules below have left

#include <algorithm>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <set>

#include "Parser.h"
#include "Resolver.h"
#include "Writer.h"

namespace
{
	struct FOptions
	{
		std::string Module;
		std::string Out;
		std::string Headers;
		std::string Sources;
		int Units = 1;
		std::vector<std::string> Roots;
		std::vector<std::string> Types;
	};

	/** A fault of the call or of the disk, not of a header. */
	struct FFailure : std::runtime_error
	{
		using std::runtime_error::runtime_error;
	};

	FOptions ReadOptions(int Count, char** Arguments)
	{
		FOptions Options;
		for (int Index = 1; Index < Count; Index += 2)
		{
			const std::string Name = Arguments[Index];
			if (Index + 1 >= Count)
			{
				throw FFailure("no value for " + Name);
			}
			const std::string Value = Arguments[Index + 1];
			if (Name == "--module")
			{
				Options.Module = Value;
			}
			else if (Name == "--out")
			{
				Options.Out = Value;
			}
			else if (Name == "--headers")
			{
				Options.Headers = Value;
			}
			else if (Name == "--sources")
			{
				Options.Sources = Value;
			}
			else if (Name == "--units")
			{
				Options.Units = std::max(1, std::atoi(Value.c_str()));
			}
			else if (Name == "--root")
			{
				Options.Roots.push_back(Value);
			}
			else if (Name == "--types")
			{
				Options.Types.push_back(Value);
			}
			else
			{
				throw FFailure("unknown option " + Name);
			}
		}
		if (Options.Module.empty() || Options.Out.empty() || Options.Headers.empty())
		{
			throw FFailure("--module, --out and --headers are needed");
		}
		return Options;
	}

	std::string ReadFile(const std::string& Path)
	{
		std::ifstream File(Path, std::ios::binary);
		if (!File)
		{
			throw FFailure("cannot read " + Path);
		}
		return std::string(std::istreambuf_iterator<char>(File), {});
	}

	std::vector<std::string> ReadList(const std::string& Path)
	{
		std::ifstream File(Path);
		if (!File)
		{
			throw FFailure("cannot read " + Path);
		}
		std::vector<std::string> Result;
		for (std::string Line; std::getline(File, Line);)
		{
			if (!Line.empty())
			{
				Result.push_back(Line);
			}
		}
		return Result;
	}

	/** An untouched file keeps its time, so nothing that includes it is compiled again. */
	void WriteIfChanged(const std::string& Path, const std::string& Text)
	{
		std::ifstream Old(Path, std::ios::binary);
		if (Old && std::string(std::istreambuf_iterator<char>(Old), {}) == Text)
		{
			return;
		}
		std::ofstream File(Path, std::ios::binary);
		File << Text;
		if (!File.flush())
		{
			throw FFailure("cannot write " + Path);
		}
	}

	/** Finds the header's include path and package from the folder that it lies in. */
	FHeader OpenHeader(const std::string& Path, const FOptions& Options)
	{
		FHeader Header;
		Header.Path = Path;
		Header.Name = std::filesystem::path(Path).stem();
		Header.Include = std::filesystem::path(Path).filename();
		Header.Package = "/Script/" + Options.Module;
		size_t Longest = 0;
		for (const std::string& Root : Options.Roots)
		{
			if (Path.starts_with(Root + "/") && Root.size() > Longest)
			{
				Longest = Root.size();
				Header.Include = Path.substr(Root.size() + 1);
				if (Options.Roots.size() > 1)
				{
					Header.Package = "/Script/" + std::filesystem::path(Root).filename().string();
				}
			}
		}
		for (const char* Folder : { "Public/", "Private/" })
		{
			if (Header.Include.starts_with(Folder))
			{
				Header.Include.erase(0, std::strlen(Folder));
			}
		}
		Header.Text = ReadFile(Path);
		return Header;
	}

	/** Names in UE_INLINE_GENERATED_CPP_BY_NAME(...): their tables belong to that source. */
	std::set<std::string> FindInlined(const std::vector<std::string>& Sources)
	{
		static constexpr std::string_view Macro = "UE_INLINE_GENERATED_CPP_BY_NAME(";
		std::set<std::string> Result;
		for (const std::string& Path : Sources)
		{
			const std::string Text = ReadFile(Path);
			for (size_t At = Text.find(Macro); At != std::string::npos; At = Text.find(Macro, At))
			{
				At += Macro.size();
				const size_t LineStart = Text.rfind('\n', At) + 1;
				const size_t End = Text.find(')', At);
				if (Text.find_first_not_of(" \t", LineStart) != std::string::npos && Text[Text.find_first_not_of(" \t", LineStart)] == '#'
					&& End != std::string::npos)
				{
					std::string Name = Text.substr(At, End - At);
					std::erase(Name, ' ');
					Result.insert(Name);
				}
			}
		}
		return Result;
	}

	/** Does not depend on the other headers, so a new one changes one unit only. */
	uint32_t Hash(const std::string& Text)
	{
		uint32_t Value = 2166136261u;
		for (const char C : Text)
		{
			Value = (Value ^ static_cast<unsigned char>(C)) * 16777619u;
		}
		return Value;
	}

	class FTool
	{
	public:
		explicit FTool(FOptions InOptions)
			: Options(std::move(InOptions))
		{}

		bool Run()
		{
			for (const std::string& Path : Options.Types)
			{
				Types.Read(ReadFile(Path), Path);
			}
			for (const std::string& Path : ReadList(Options.Headers))
			{
				Headers.push_back(OpenHeader(Path, Options));
				Try(Headers.back(), [&] { ParseHeader(Headers.back(), Defines()); });
			}
			if (!HasErrors)
			{
				Declare();
			}
			if (!HasErrors)
			{
				LinkTypes(Headers, Types, [this](const FHeader& Header, const FReadError& Error) { Report(Header, Error); });
			}
			if (!HasErrors)
			{
				Write(); // else the last good files stay
			}
			return !HasErrors;
		}

	private:
		const FOptions Options;
		FTypeTable Types;
		std::vector<FHeader> Headers;
		bool HasErrors = false;

		static const FDefines& Defines()
		{
			// What every build has in common; CPP tells real declarations from those written for this tool.
			static const FDefines Known = { { "CPP", 0 }, { "WITH_EDITOR", 0 }, { "WITH_EDITORONLY_DATA", 0 }, { "WITH_SERVER_CODE", 1 }, { "WITH_ENGINE", 1 },
				{ "UE_SERVER", 1 }, { "UE_GAME", 0 }, { "UE_EDITOR", 0 }, { "PLATFORM_LINUX", 1 }, { "PLATFORM_WINDOWS", 0 }, { "PLATFORM_MAC", 0 },
				{ "PLATFORM_DESKTOP", 1 } };
			return Known;
		}

		void Report(const FHeader& Header, const FReadError& Error)
		{
			HasErrors = true;
			std::cerr << Header.Path << ":" << Error.Line << ": error: " << Error.what() << "\n";
		}

		template<typename FunctionType> void Try(const FHeader& Header, FunctionType Function)
		{
			try
			{
				Function();
			}
			catch (const FReadError& Error)
			{
				Report(Header, Error);
			}
		}

		/** Makes all types known to each other. */
		void Declare()
		{
			std::set<std::string> Names;
			for (FHeader& Header : Headers)
			{
				if (!Header.Types.empty() && (!Names.insert(Header.Name).second || Types.HasGeneratedHeader(Header.Name)))
				{
					Report(Header, { Header.Types.front().Line, "another header with markup has the same name; their generated files would collide" });
				}
				for (FTypeDecl& Type : Header.Types)
				{
					for (const FFunctionDecl& Function : Type.Functions)
					{
						Type.Info.Functions.push_back(Function.Name);
					}
					if (!Types.Add(Type.Info))
					{
						Report(Header, { Type.Line, "there is already a type named " + Type.Info.Name + ", in " + Types.Find(Type.Info.Name)->Header });
					}
				}
			}
		}

		void Write()
		{
			struct FFile
			{
				std::string Path;
				std::string Text;
			};
			std::vector<FFile> Files;
			std::vector<std::string> Units(Options.Units);
			std::vector<const FTypeInfo*> Declared;
			const std::set<std::string> Inlined = Options.Sources.empty() ? std::set<std::string>() : FindInlined(ReadList(Options.Sources));
			std::set<std::string> Described;
			for (const FHeader& Header : Headers)
			{
				if (!Header.Types.empty())
				{
					Described.insert(Header.Name);
				}
			}
			std::set<std::string> Empty;
			for (const FHeader& Header : Headers)
			{
				const std::string Base = Options.Out + "/" + Header.Name;
				if (Header.Types.empty())
				{
					if (!Described.contains(Header.Name) && Empty.insert(Header.Name).second)
					{
						// A module below may have a header of the same name, with markup: it is the one that is meant.
						const std::string Next = "\"" + Header.Name + ".generated.h\"";
						Files.push_back({ Base + ".generated.h", "#if __has_include_next(" + Next + ")\n#include_next " + Next + "\n#endif\n" });
						Files.push_back({ Base + ".gen.cpp", "" });
					}
					continue;
				}
				const FHeaderWriter Writer(Header, Types, Options.Module);
				Files.push_back({ Base + ".generated.h", Writer.GeneratedHeader() });
				Files.push_back({ Base + ".gen.cpp", Writer.GeneratedSource() });

				std::string& Unit = Units[Hash(Header.Name) % Units.size()];
				const std::string Shared = Writer.SharedSource();
				if (!Inlined.contains(Header.Name))
				{
					Unit += "#include \"" + Header.Name + ".gen.cpp\"\n";
				}
				else if (!Shared.empty())
				{
					Unit += "#include \"" + Header.Include + "\"\n";
				}
				Unit += Shared;
				for (const FTypeDecl& Type : Header.Types)
				{
					Declared.push_back(Types.Find(Type.Info.Name));
				}
			}
			for (size_t Index = 0; Index < Units.size(); ++Index)
			{
				Files.push_back({ Options.Out + "/" + Options.Module + "." + std::to_string(Index) + ".gen.cpp", Units[Index] });
			}
			Files.push_back({ Options.Out + "/" + Options.Module + ".types", FTypeTable::Write(Declared) });
			std::filesystem::create_directories(Options.Out);
			for (const FFile& File : Files)
			{
				WriteIfChanged(File.Path, File.Text);
			}
		}
	};
}

int main(int Count, char** Arguments)
{
	try
	{
		return FTool(ReadOptions(Count, Arguments)).Run() ? 0 : 1;
	}
	catch (const std::exception& Error)
	{
		std::cerr << "HeaderTool: error: " << Error.what() << "\n";
		return 1;
	}
}
