/*
 * Turns the loaded content of the game into a list of properties that a designer can change, and
 * writes wrong values for them into a project. The constructor gathers the properties with the
 * sections that can set them, and shuffles them. Make then takes the next few for its round, and
 * also spoils a line of the configuration and, in every fourth round, a content file. The values
 * to spoil come from the objects in memory, while the wrong ones go as text into the files of the
 * project.
 */
#include "Mistakes.h"

#include "Containers/StringConv.h"
#include "HAL/FileManager.h"
#include "KRGameState.h"
#include "KRSubsystem.h"
#include "Misc/FileHelper.h"
#include "Misc/PackageName.h"
#include "SeedOf.h"
#include "UObject/ContentClass.h"
#include "UObject/ContentFiles.h"
#include "UObject/UnrealType.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <sstream>

namespace
{
	// With 30 properties, a full turn takes 3 rounds, as the division rounds up.
	constexpr int32 NumPropertiesPerRound = 12;

	std::string ToUtf8(const FString& Text) { return TCHAR_TO_UTF8(*Text); }

	/** Returns the object whose values a section sets: a default object, the template of a component, or an asset. Null for any other section. */
	const UObject* FindObjectOf(const FContentFile& File, const FContentSection& Section)
	{
		if (Section.Kind == TEXT("Object"))
		{
			return FindObject<UObject>(nullptr, *(File.PackageName + TEXT(".") + Section.Name));
		}
		if (Section.Kind == TEXT("Actor"))
		{
			const UClass* const ActorClass = LoadClass<UObject>(nullptr, *Section.FindWord(TEXT("Class")));
			return ActorClass ? ActorClass->GetDefaultObject() : nullptr;
		}
		// The class of a package has the package's short name with _C behind it:
		// /Game/Power/Build_Mast holds Build_Mast_C.
		const UClass* const Class = FindObject<UClass>(nullptr, *(File.PackageName + TEXT(".") + FPackageName::GetShortName(File.PackageName) + TEXT("_C")));
		if (!Class || Section.Kind == TEXT("Class"))
		{
			return Class ? Class->GetDefaultObject() : nullptr;
		}
		if (Section.Kind != TEXT("Component"))
		{
			return nullptr;
		}
		// A section can also set a component that a parent class has added, so the search climbs
		// from the class to its parents and takes the nearest node of that name. It ends at the
		// first class that is not a UContentClass.
		for (const UContentClass* Content = Cast<UContentClass>(Class); Content; Content = Cast<UContentClass>(Content->GetSuperClass()))
		{
			if (const FConstructionNode* const Node = Content->FindConstructionNode(FName(*Section.Name)))
			{
				return Node->Template;
			}
		}
		// No content class has a node for it, so the component can only be one that native code
		// has created.
		return Class->GetDefaultObject()->GetDefaultSubobjectByName(FName(*Section.Name));
	}

	bool CanDesignerChange(const FProperty* Property, const UObject* Object)
	{
		// The last condition concerns templates alone: a property that is closed to editing there
		// still counts in an asset.
		return Property->HasAnyPropertyFlags(CPF_Edit) && !Property->HasAnyPropertyFlags(CPF_EditConst | CPF_Deprecated)
			&& !(Object->IsTemplate() && Property->HasAnyPropertyFlags(CPF_DisableEditOnTemplate));
	}

	/** A part of a property's text that is a value by itself. */
	struct FToken
	{
		int32 Start, Length;
	};

	// Finds the values and leaves out names and signs. In (A=1,B="x"), the tokens are 1 and "x"
	// with its quotes.
	TArray<FToken> FindTokens(const FString& Text)
	{
		const auto IsSign = [](TCHAR Char) { return Char == u'(' || Char == u')' || Char == u',' || Char == u'=' || Char == u' '; };
		TArray<FToken> Tokens;
		for (int32 At = 0; At < Text.Len();)
		{
			const int32 Start = At;
			if (Text[At] == u'"')
			{
				for (++At; At < Text.Len() && Text[At] != u'"'; ++At)
				{
					// Skips the character after a backslash, so that an escaped quote does not end
					// the string.
					At += Text[At] == u'\\';
				}
				// A string without a closing quote ends with the text. The limit is needed because
				// At has then moved past the end.
				Tokens.Add({ Start, FMath::Min(++At, Text.Len()) - Start });
				continue;
			}
			while (At < Text.Len() && !IsSign(Text[At]))
			{
				++At;
			}
			const bool bIsName = At < Text.Len() && (Text[At] == u'=' || Text[At] == u'('); // of a member or a class
			if (At > Start && !bIsName)
			{
				Tokens.Add({ Start, At - Start });
			}
			// Steps over the sign that ended the token. Without this, a sign at Start would be met
			// again forever.
			At += At == Start || At < Text.Len();
		}
		return Tokens;
	}

	/** Replaces one of the values in a property's text by a wrong one. Own is the path of what the text belongs to. */
	FString Spoil(const FString& Text, const FString& Own, FRandomStream& Random)
	{
		// A text in parentheses is a list or a struct. One time in four, it loses all its values
		// at once instead of having one replaced.
		if (Text.StartsWith(TEXT("(")) && Random.FRand() < 0.25f)
		{
			return TEXT("()");
		}
		const TArray<FToken> Tokens = FindTokens(Text);
		if (Tokens.IsEmpty())
		{
			return Text;
		}
		const FToken Token = Tokens[Random.RandHelper(Tokens.Num())];
		const FString Old = Text.Mid(Token.Start, Token.Length);
		// Taking out the point before adding the zeros makes the last one huge: 1.5 becomes 15000.
		const FString Numbers[] = { TEXT("0"), TEXT("-1"), Old.Replace(TEXT("."), TEXT("")) + TEXT("000") };
		// The order of the cases matters. A quoted path counts as a string and becomes an empty
		// one, not None. True and False stay, so the caller may get its text back unchanged. An
		// empty reference turns into Own, since None would be no change, and so does one path in
		// four. The other paths, and words such as the name of an enum value, become None.
		const FString New = Old.IsNumeric()                                              ? Numbers[Random.RandHelper(3)]
			: Old.StartsWith(TEXT("\""))                                                 ? FString(TEXT("\"\""))
			: Old == TEXT("True") || Old == TEXT("False")                                ? Old
			: Old == TEXT("None") || (Old.Contains(TEXT("/")) && Random.FRand() < 0.25f) ? Own
																						 : FString(TEXT("None"));
		return Text.Left(Token.Start) + New + Text.Mid(Token.Start + Token.Length);
	}

	/** A server that cannot make a subsystem of its game state ends at once, before it could save a world without it. */
	bool IsSubsystemOfGameState(const std::string& Package, const std::string& Name)
	{
		const UClass* const Class = FindObject<UClass>(nullptr, UTF8_TO_TCHAR(("/Game/" + Package + "." + Name + "_C").c_str()));
		for (const FProperty* Property = AKRGameState::StaticClass()->PropertyLink; Class && Property; Property = Property->PropertyLinkNext)
		{
			const FObjectProperty* const Holder = CastField<FObjectProperty>(Property);
			// The declared class of the holder decides, not the object that it holds, so each
			// class that would fit into it counts.
			if (Holder && Holder->PropertyClass->IsChildOf<AKRSubsystem>() && Class->IsChildOf(Holder->PropertyClass))
			{
				return true;
			}
		}
		return false;
	}

	std::vector<std::string> ReadLines(const std::filesystem::path& File)
	{
		std::vector<std::string> Lines;
		std::istringstream Text(FAlteredProject::Read(File));
		for (std::string Line; std::getline(Text, Line);)
		{
			Lines.push_back(Line);
		}
		return Lines;
	}

	void WriteLines(const std::filesystem::path& File, const std::vector<std::string>& Lines)
	{
		std::string Text;
		for (const std::string& Line : Lines)
		{
			Text += Line + "\n";
		}
		FAlteredProject::Write(File, Text);
	}

	/** Adds a line to the end of a section, where it replaces what other lines have set. */
	void AddLine(const std::filesystem::path& File, int32 Section, const std::string& Line)
	{
		std::vector<std::string> Lines = ReadLines(File);
		int32 NumHeadings = 0;
		// The heading of section 0 is the first one, so the next section begins at heading number
		// Section + 2. For section 1 of three, the line goes before the third heading; for the
		// last section, nothing is found and it goes to the end. An added property line is no
		// heading, so the section numbers in the places stay valid for further calls.
		const auto NextHeading = std::ranges::find_if(Lines, [&](const std::string& Each) { return Each.starts_with("[") && ++NumHeadings == Section + 2; });
		Lines.insert(NextHeading, Line);
		WriteLines(File, Lines);
	}
}

FMistakes::FMistakes()
{
	// This has to come first, because FindObjectOf looks most objects up with FindObject, which
	// loads nothing.
	EXPECT_EQ(FContentFiles::Get().LoadAll(TEXT("/Game/")), 0);
	TArray<FString> PackageNames;
	FContentFiles::FindPackages(TEXT("/Game/"), PackageNames);
	// The map brings together the places of a property from many files. It also sorts by path, so
	// the shuffle starts from an order that does not depend on the order of the files.
	std::map<std::string, FEntry> ByName;
	for (const FString& PackageName : PackageNames)
	{
		FString Text;
		FContentFile File;
		TArray<FContentFile::FMistake> Ignored;
		File.PackageName = PackageName;
		EXPECT_TRUE(FFileHelper::LoadFileToString(Text, *FPackageName::LongPackageNameToFilename(PackageName, FPackageName::GetAssetPackageExtension())));
		File.Parse(Text, Ignored);
		AddPlaces(File, ByName);
		Packages.push_back(ToUtf8(PackageName.Mid(FString(TEXT("/Game/")).Len())));
	}
	for (auto& [Name, Entry] : ByName)
	{
		Entries.push_back(std::move(Entry));
	}
	FRandomStream Random(SeedOf(1));
	// Swaps each entry, from the last one down, with one at or before its index. Properties of the
	// same class lie side by side in the map, and this spreads them over the rounds.
	for (int32 Index = int32(Entries.size()) - 1; Index > 0; --Index)
	{
		std::swap(Entries[Index], Entries[Random.RandHelper(Index + 1)]);
	}
}

void FMistakes::AddPlaces(const FContentFile& File, std::map<std::string, FEntry>& OutEntries) const
{
	for (int32 Section = 0; Section < File.Sections.Num(); ++Section)
	{
		const UObject* const Object = FindObjectOf(File, File.Sections[Section]);
		for (const FProperty* Property = Object ? Object->GetClass()->PropertyLink : nullptr; Property; Property = Property->PropertyLinkNext)
		{
			if (CanDesignerChange(Property, Object))
			{
				// The path names the class that declares the property, so an inherited property is
				// one entry with places in the sections of many classes.
				FEntry& Entry = OutEntries[ToUtf8(Property->GetPathName())];
				Entry.Property = Property;
				Entry.Places.push_back({ ToUtf8(File.PackageName.Mid(FString(TEXT("/Game/")).Len())), Section, Object });
			}
		}
	}
}

int32 FMistakes::GetNumRoundsForAll() const { return FMath::DivideAndRoundUp(int32(Entries.size()), NumPropertiesPerRound); }

std::string FMistakes::Make(const FAlteredProject& Project, int32 Round) const
{
	FRandomStream Random(SeedOf(Round * 7919 + 1)); // The first numbers of neighbouring seeds are much alike.
	std::string Description;
	for (int32 Index = 0; Index < NumPropertiesPerRound; ++Index)
	{
		// The index runs on from round to round and wraps. With 30 entries, round 2 takes 24 to 29
		// and then 0 to 5, and round 3 begins at 6.
		Description += SpoilProperty(Project, Entries[(Round * NumPropertiesPerRound + Index) % Entries.size()], Random);
	}
	Description += SpoilConfiguration(Project, Random);
	// This has to stay behind the other steps: it may remove a file to which SpoilProperty would
	// otherwise still add a line.
	if (Round % 4 == 0)
	{
		Description += SpoilFile(Project, Random);
	}
	return Description;
}

std::string FMistakes::SpoilProperty(const FAlteredProject& Project, const FEntry& Entry, FRandomStream& Random)
{
	const int32 NumPlaces = int32(Entry.Places.size());
	// The three draws are made whatever they decide, so the number of places does not shift the
	// random numbers for the next property.
	const bool bIsEverywhere = Random.FRand() < 0.6f;
	const int32 Chosen = Random.RandHelper(NumPlaces);
	const int32 Seed = Random.RandHelper(1 << 20);
	std::string Last;
	int32 Num = 0;
	for (int32 Index = 0; Index < NumPlaces; ++Index)
	{
		if (!bIsEverywhere && Index != Chosen)
		{
			continue;
		}
		const FPlace& Place = Entry.Places[Index];
		FString Text;
		// Without a default to compare with, the whole value is exported and not just what differs
		// from it.
		Entry.Property->ExportTextItem_InContainer(Text, Place.Object, nullptr, nullptr, PPF_None);
		// A fresh stream from the same seed makes the same choices in each place, so equal texts
		// get equal wrong values.
		FRandomStream SameEverywhere(Seed);
		// A default object stands for its class, so an empty class reference comes to name the
		// very class that holds it.
		const UObject* const Named = Place.Object->HasAnyFlags(RF_ClassDefaultObject) ? Place.Object->GetClass() : Place.Object;
		const FString Wrong = Spoil(Text, Named->GetPathName(), SameEverywhere);
		// Spoil returns the same text for a boolean or for a text without values. Such a place
		// gets no line and is not counted.
		if (Wrong != Text)
		{
			const std::string Line = ToUtf8(Entry.Property->GetName() + TEXT("=") + Wrong);
			AddLine(Project.GetContentFile(Place.Package), Place.Section, Line);
			Last = Place.Package + ": " + Line;
			++Num;
		}
	}
	// Only the last place is written out. With three changed places, the text ends with "and in 2
	// other places".
	return Num == 0 ? std::string() : Last + (Num > 1 ? " (and in " + std::to_string(Num - 1) + " other places)\n" : "\n");
}

std::string FMistakes::SpoilConfiguration(const FAlteredProject& Project, FRandomStream& Random)
{
	std::vector<std::filesystem::path> Files;
	for (const char* const Folder : { "Config/Game", "Config/Engine" })
	{
		for (const auto& Entry : std::filesystem::directory_iterator(Project.GetFolder() / Folder))
		{
			Files.push_back(Entry.path());
		}
	}
	// The order in which a directory lists its files is unspecified, so without sorting, the same
	// draw could pick another file elsewhere.
	std::ranges::sort(Files);
	const std::filesystem::path& File = Files[Random.RandHelper(int32(Files.size()))];
	std::vector<std::string> Lines = ReadLines(File);
	// An empty file has no line that the draw below could pick.
	if (Lines.empty())
	{
		return std::string();
	}
	std::string& Line = Lines[Random.RandHelper(int32(Lines.size()))];
	const size_t Equals = Line.find('=');
	// Comments, headings and lines without a value stay as they are, so a round may come without a
	// mistake in the configuration.
	if (Equals == Line.npos || Line.starts_with(";") || Line.starts_with("["))
	{
		return std::string();
	}
	const FString Value = UTF8_TO_TCHAR(Line.c_str() + Equals + 1);
	// Only the first equals sign separates key and value, so in Key=(A=1) the whole struct goes to
	// Spoil. A line belongs to no object, so a fixed path serves as Own.
	Line = Line.substr(0, Equals + 1) + ToUtf8(Spoil(Value, TEXT("/Game/Nothing.Nothing_C"), Random));
	const std::string Description = File.filename().string() + ": " + Line + "\n";
	WriteLines(File, Lines);
	return Description;
}

std::string FMistakes::SpoilFile(const FAlteredProject& Project, FRandomStream& Random) const
{
	const std::string& Package = Packages[Random.RandHelper(int32(Packages.size()))];
	const std::filesystem::path File = Project.GetContentFile(Package);
	const std::string Name = File.stem().string();
	// Maps and subsystems of the game state are left alone. The round then simply has no spoiled
	// file.
	if (Package.starts_with("Maps/") || IsSubsystemOfGameState(Package, Name))
	{
		return std::string();
	}
	std::vector<std::string> Lines = ReadLines(File);
	switch (Random.RandHelper(3))
	{
	case 0: std::filesystem::remove(File); return Package + " is gone\n";
	case 1:
	{
		std::string Capitals = Name;
		std::ranges::transform(Capitals, Capitals.begin(), [](char Char) { return char(std::toupper(Char)); });
		// Where file names ignore case, the copy would be the file itself, and skip_existing then
		// leaves it alone instead of failing.
		std::filesystem::copy_file(File, File.parent_path() / (Capitals + ".txt"), std::filesystem::copy_options::skip_existing);
		return Package + " is there twice\n";
	}
	default:
		for (std::string& Line : Lines)
		{
			if (Line.starts_with("[Class "))
			{
				// The heading names the parent class, so Power/Build_Mast gets [Class
				// /Game/Power/Build_Mast.Build_Mast_C] and would derive from itself.
				Line = "[Class /Game/" + Package + "." + Name + "_C]";
			}
		}
		WriteLines(File, Lines);
		return Package + " is its own parent\n";
	}
}
