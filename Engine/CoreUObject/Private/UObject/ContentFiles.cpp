/*
 * Loads packages from text files, makes their classes and objects, and fills in their values. The
 * work has two stages: ReadFile creates the objects and queues their values, and FinishPending
 * applies the queue once no package is being read, then runs PostLoad. This lets packages refer to
 * each other in a circle. The values of a class's default object take another path, through a
 * function that the class keeps. Finding packages and reading their entries works on files alone
 * and creates no objects.
 */
#include "UObject/ContentFiles.h"

#include "Containers/Set.h"
#include "HAL/FileManager.h"
#include "Logging/LogMacros.h"
#include "Misc/FileHelper.h"
#include "Misc/OutputDevice.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "UObject/ContentClass.h"
#include "UObject/ContentFile.h"
#include "UObject/Package.h"
#include "UObject/PropertyText.h"
#include "UObject/UObjectGlobals.h"
#include "UObject/UObjectHash.h"
#include "UObject/UnrealType.h"

DEFINE_LOG_CATEGORY_STATIC(LogContent, Log, All);

/** Writes the position in the file before each error in a value. */
class FContentErrors : public FOutputDevice
{
public:
	FContentErrors(FContentFiles& InFiles, const FContentFile& InFile, int32 InLine)
		: Files(InFiles)
		, File(InFile)
		, Line(InLine)
	{}

	// Adds the position to whatever an import writes. Verbosity and category are dropped, so each
	// message counts as an error in the file.
	void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) override { Files.Report(File, Line, V); }

private:
	FContentFiles& Files;
	const FContentFile& File;
	int32 Line;
};

FContentFiles& FContentFiles::Get()
{
	static FContentFiles Files;
	return Files;
}

void FContentFiles::Report(const FContentFile& File, int32 Line, const FString& Message)
{
	// A package is read again after its classes were collected, and a map for each world that opens it.
	const FString Mistake = FString::Printf(TEXT("%s(%d): %s"), *File.Filename, Line, *Message);
	bool bIsKnown = false;
	// The full text with file and line is the key, so the same mistake is logged once, however
	// often the file is read.
	Mistakes.Add(Mistake, &bIsKnown);
	UE_CLOG(!bIsKnown, LogContent, Error, TEXT("%s"), *Mistake);
}

void FContentFiles::LeaveOut(const FString& Filename, const TCHAR* Reason)
{
	bool bIsKnown = false;
	FilesLeftOut.Add(Filename, &bIsKnown);
	UE_CLOG(!bIsKnown, LogContent, Warning, TEXT("%s is left out: %s"), *Filename, Reason);
}

// Returns true if the package has a file, even if that file has mistakes, which only go to Report.
// Calls may nest, because reading one package can request others. Only a call made while nothing
// is being read or applied finishes the values.
bool FContentFiles::LoadPackage(const FString& PackageName)
{
	FString Filename;
	if (!FPackageName::DoesPackageExist(PackageName, &Filename))
	{
		return false;
	}
	const FName Name(*PackageName);
	const UPackage* const Package = FindPackage(nullptr, *PackageName);
	bool bHasObjects = false;
	if (Package)
	{
		// Looks only at objects directly inside the package, which is where classes and objects of
		// a file are created.
		ForEachObjectWithOuter(Package, [&bHasObjects](UObject*) { bHasObjects = true; }, false);
	}
	// If a library was unloaded, the objects of its classes are gone, so the package is loaded again.
	if ((!bHasObjects || !Package->IsFullyLoaded()) && !PackagesInReading.Contains(Name))
	{
		// Marks the package before its file is read. If a class it needs leads back to it, the
		// inner call skips the reading instead of recursing without end.
		PackagesInReading.Add(Name);
		ReadFile(PackageName, Filename);
		PackagesInReading.Remove(Name);
	}
	// The values are only read when all packages that refer to each other have created their objects.
	if (PackagesInReading.Num() == 0 && !bApplyingValues)
	{
		// During FinishPending this is skipped: values queued by a package loaded then are reached
		// by the loop that is already running.
		FinishPending();
	}
	return true;
}

TSharedPtr<FContentFile> FContentFiles::ParseFile(const FString& PackageName, const FString& Filename)
{
	const TSharedPtr<FContentFile> File = MakeShared<FContentFile>();
	File->PackageName = PackageName;
	File->Filename = Filename;

	FString Text;
	if (!FFileHelper::LoadFileToString(Text, *Filename))
	{
		Report(*File, 1, TEXT("the file cannot be read"));
		return nullptr;
	}
	TArray<FContentFile::FMistake> Mistakes;
	File->Parse(Text, Mistakes);
	// A file without a heading gets one warning in place of a mistake for each of its lines. The
	// result is then a file without sections, while null means that the file could not be read.
	if (File->Sections.Num() == 0)
	{
		LeaveOut(Filename, TEXT("it has no heading like [Class /Script/Module.Parent]"));
		return File;
	}
	for (const FContentFile::FMistake& Mistake : Mistakes)
	{
		Report(*File, Mistake.Line, Mistake.Message);
	}
	return File;
}

void FContentFiles::ReadFile(const FString& PackageName, const FString& Filename)
{
	const TSharedPtr<FContentFile> File = ParseFile(PackageName, Filename);
	if (!File || (File->Sections.Num() > 0 && File->Sections[0].Kind == TEXT("World")))
	{
		return; // the file is a map, which is loaded again for each world that opens it
	}
	UPackage* const Package = CreatePackage(*PackageName);

	bool bHasClass = false;
	for (int32 Index = 0; Index < File->Sections.Num(); ++Index)
	{
		const FContentSection& Section = File->Sections[Index];
		if (Section.Kind == TEXT("Class"))
		{
			if (bHasClass)
			{
				Report(*File, Section.Line, TEXT("expected one class in a file"));
				continue;
			}
			// Set before the class is made, and kept if that fails. Otherwise each Event and
			// Component below would be reported for lacking a class, on top of the real mistake.
			bHasClass = true;
			MakeClass(File, Index);
		}
		else if (Section.Kind == TEXT("Object"))
		{
			MakeObject(File, Index);
		}
		else if (!bHasClass && !Section.Kind.IsEmpty())
		{
			Report(*File, Section.Line, FString::Printf(TEXT("expected a [Class] before [%s %s]"), *Section.Kind, *Section.Name));
		}
	}
	// LoadPackage checks this mark and reads a package again if it is not set.
	Package->MarkAsFullyLoaded();
}

void FContentFiles::MakeClass(const TSharedPtr<FContentFile>& File, int32 SectionIndex)
{
	const FContentSection& Section = File->Sections[SectionIndex];
	// The parent may itself come from a content file, so this can read another package before the
	// new class exists.
	UClass* const Parent = StaticLoadClass(UObject::StaticClass(), nullptr, *Section.Name, nullptr, LOAD_Quiet);
	if (!Parent)
	{
		Report(*File, Section.Line, FString::Printf(TEXT("expected the path of a class that exists, found '%s'"), *Section.Name));
		return;
	}

	const FName ClassName(*(FPackageName::GetShortName(File->PackageName) + TEXT("_C")));
	// ReadFile has created the package already, so it only needs to be found here. Without a
	// MetaClass function the class is a plain UContentClass.
	FContentClassBuilder Builder(FindPackage(nullptr, *File->PackageName), ClassName, Parent, MetaClass ? MetaClass() : UContentClass::StaticClass());

	TArray<FString> Interfaces;
	Section.FindWord(TEXT("Implements")).ParseIntoArray(Interfaces, TEXT(","));
	for (const FString& Path : Interfaces)
	{
		UClass* const Interface = StaticLoadClass(UObject::StaticClass(), nullptr, *Path, nullptr, LOAD_Quiet);
		if (Interface && Interface->HasAnyClassFlags(CLASS_Interface))
		{
			Builder.AddInterface(Interface);
		}
		else
		{
			Report(*File, Section.Line, FString::Printf(TEXT("Implements: expected an interface, found '%s'"), *Path));
		}
	}

	// Runs to the end of the file and not just to the next Object, since all Event and Component
	// sections belong to the one class.
	for (int32 Index = SectionIndex + 1; Index < File->Sections.Num(); ++Index)
	{
		const FContentSection& Part = File->Sections[Index];
		if (Part.Kind == TEXT("Event"))
		{
			FString Error;
			if (!Builder.AddFunction(FName(*Part.Name), Part.FindWord(TEXT("Function")), Error))
			{
				Report(*File, Part.Line, Part.Name + TEXT(": ") + Error);
			}
		}
		else if (Part.Kind == TEXT("Component") && Part.FindWord(TEXT("Class")).IsEmpty())
		{
			// The constructor of the parent class creates this component, or a content base class adds it.
			if (UObject* const Template = Builder.OverrideConstructionNode(FName(*Part.Name)))
			{
				// The last value is the base to copy from, so the template starts with what the
				// parent has and the lines of this file change only what they name. If no content
				// base class has the node, nothing is queued, and ApplyDefaults looks for the
				// component in the default object.
				PendingValues.Add({ File, Index, Template, Parent->FindArchetype(Template->GetClass(), FName(*Part.Name)) });
			}
		}
		else if (Part.Kind == TEXT("Component"))
		{
			const FString Path = Part.FindWord(TEXT("Class"));
			UClass* const PartClass = StaticLoadClass(UObject::StaticClass(), nullptr, *Path, nullptr, LOAD_Quiet);
			if (!PartClass || PartClass->HasAnyClassFlags(CLASS_Abstract))
			{
				Report(*File, Part.Line, FString::Printf(TEXT("%s: expected a class that objects can be made of, found '%s'"), *Part.Name, *Path));
				continue;
			}
			UObject* const Template = Builder.AddConstructionNode(
				FName(*Part.Name), PartClass, FName(*Part.FindWord(TEXT("Parent"))), FName(*Part.FindWord(TEXT("Socket"))));
			if (Template)
			{
				// There is no base here: a new component starts from the defaults of its own
				// class.
				PendingValues.Add({ File, Index, Template });
			}
			else
			{
				Report(*File, Part.Line, FString::Printf(TEXT("expected a new name, %s has a component '%s'"), *Parent->GetName(), *Part.Name));
			}
		}
	}

	// The function holds a shared pointer to the parsed file, because the default object may be
	// made long after the reading has ended.
	Builder.Finish([this, File, SectionIndex](UObject* Defaults) { ApplyDefaults(*File, SectionIndex, Defaults); });
}

// Fills a default object from the class section and then from the Component sections without
// Class=, which change parts that the parent's constructor has made. Components with Class= are
// left out, since their values went to a template.
void FContentFiles::ApplyDefaults(const FContentFile& File, int32 SectionIndex, UObject* Defaults)
{
	ApplyLines(File, File.Sections[SectionIndex], Defaults);
	for (int32 Index = SectionIndex + 1; Index < File.Sections.Num(); ++Index)
	{
		const FContentSection& Part = File.Sections[Index];
		if (Part.Kind != TEXT("Component") || !Part.FindWord(TEXT("Class")).IsEmpty())
		{
			continue;
		}
		const UContentClass* const Class = Cast<UContentClass>(Defaults->GetClass());
		if (Class && Class->FindConstructionNode(FName(*Part.Name)))
		{
			continue; // the template of the component already has the values
		}
		if (UObject* const Subobject = Defaults->GetDefaultSubobjectByName(FName(*Part.Name)))
		{
			ApplyLines(File, Part, Subobject);
		}
		else
		{
			Report(File, Part.Line,
				FString::Printf(TEXT("expected Class=, %s has no component '%s' to change"), *Defaults->GetClass()->GetSuperClass()->GetName(), *Part.Name));
		}
	}
}

void FContentFiles::MakeObject(const TSharedPtr<FContentFile>& File, int32 SectionIndex)
{
	const FContentSection& Section = File->Sections[SectionIndex];
	const FString ClassPath = Section.FindWord(TEXT("Class"));
	UClass* const Class = StaticLoadClass(UObject::StaticClass(), nullptr, *ClassPath, nullptr, LOAD_Quiet);
	if (!Class || Class->HasAnyClassFlags(CLASS_Abstract))
	{
		Report(
			*File, Section.Line, FString::Printf(TEXT("%s: expected Class= and a class that objects can be made of, found '%s'"), *Section.Name, *ClassPath));
		return;
	}
	UPackage* const Package = FindPackage(nullptr, *File->PackageName);
	const FName Name(*Section.Name);
	// Looks for an object of whatever class, so an object cannot take the name of the file's class
	// either, if that was made before it.
	if (StaticFindObjectFast(UObject::StaticClass(), Package, Name))
	{
		Report(*File, Section.Line, FString::Printf(TEXT("expected a new name, '%s' is there already"), *Section.Name));
		return;
	}
	UObject* const Object = NewObject<UObject>(Package, Class, Name, EObjectFlags(RF_Public | RF_Standalone | RF_WasLoaded | RF_NeedPostLoad));
	// The lines wait until the whole file has been read, so they can refer to an object that
	// stands further down.
	PendingValues.Add({ File, SectionIndex, Object });
}

// Empties the queue in two steps that repeat until nothing is left. First each object gets its
// values, then all of them get PostLoad, so no PostLoad sees a neighbour from the same round that
// is still half filled.
void FContentFiles::FinishPending()
{
	// Reading a value may load further packages, whose values are added to the end of the list.
	while (PendingValues.Num() > 0 || PendingPostLoads.Num() > 0)
	{
		bApplyingValues = true;
		// Goes by index and asks for the count each time, because the array can grow during the
		// loop. The order matters too: MakeClass loads the parent before it queues its own
		// templates, so a base template is normally filled before it is copied from.
		for (int32 Index = 0; Index < PendingValues.Num(); ++Index)
		{
			// This is a copy, since a reference into the array would dangle if ApplyLines loads a
			// package and the array has to move.
			const FPendingValues Pending = PendingValues[Index];
			// With a base, the complete value of each property is copied before the lines apply.
			// Without one the loop does not run at all.
			for (const FProperty* Property = Pending.Base ? Pending.Object->GetClass()->PropertyLink : nullptr; Property; Property = Property->PropertyLinkNext)
			{
				Property->CopyCompleteValue_InContainer(Pending.Object, Pending.Base);
			}
			ApplyLines(*Pending.File, Pending.File->Sections[Pending.Section], Pending.Object);
			PendingPostLoads.Add(Pending.Object);
		}
		PendingValues.Reset();
		bApplyingValues = false;

		// All objects that these refer to are complete now. Packages that a PostLoad requests are loaded at once.
		const TArray<UObject*> Objects = MoveTemp(PendingPostLoads);
		// A PostLoad may load a package and so enter this method again. The inner call must find
		// this list empty, or it would handle the same objects a second time.
		PendingPostLoads.Reset();
		for (UObject* Object : Objects)
		{
			// The flag is set again because ConditionalPostLoad does nothing without it, and
			// making a default object may have cleared it on a template before the values came.
			Object->SetFlags(RF_NeedPostLoad);
			Object->ConditionalPostLoad();
			Object->SetFlags(RF_LoadCompleted);
		}
	}
}

void FContentFiles::ApplyLines(const FContentFile& File, const FContentSection& Section, UObject* Object)
{
	const UClass* const Class = Object->GetClass();
	for (const FContentLine& Line : Section.Lines)
	{
		FContentErrors Errors(*this, File, Line.Number);
		// FNAME_Find does not add the key to the table of names. A misspelt key gives the empty
		// name, for which there is no property.
		const FProperty* const Property = Class->FindPropertyByName(FName(*Line.Key, FNAME_Find));
		if (!Property)
		{
			bool bTaken = false;
			// A key that is no property is offered to the readers registered by class path, from
			// the object's own class upwards. The first that returns true has taken the line.
			for (const UClass* Base = Class; Base && !bTaken; Base = Base->GetSuperClass())
			{
				const FMemberReader* const Reader = MemberReaders.Find(FName(*Base->GetPathName()));
				bTaken = Reader && (*Reader)(Object, Line.Key, Line.Sign, *Line.Value, Errors);
			}
			if (!bTaken)
			{
				Report(File, Line.Number, FString::Printf(TEXT("%s has no property '%s'"), *Class->GetName(), *Line.Key));
			}
			continue;
		}
		// A line without brackets has index 0, which fits a plain property, as its ArrayDim is 1.
		// The index cannot be negative, since the parser only takes digits.
		if (Line.Index >= Property->ArrayDim)
		{
			Report(File, Line.Number, FString::Printf(TEXT("%s: expected an index below %d"), *Line.Key, Property->ArrayDim));
			continue;
		}
		void* const Value = Property->ContainerPtrToValuePtr<void>(Object, Line.Index);
		switch (Line.Sign)
		{
		case '+':
		case '.':
		case '-': Property->ImportChangedList(*Line.Value, Value, Line.Sign, Object, PPF_None, &Errors); break;
		case '!': Property->ClearElement(Value); break;
		default:
			const FObjectPropertyBase* const Reference = CastField<FObjectPropertyBase>(Property);
			// Remembered before the import overwrites it, for the check further down.
			UObject* const Old = Reference ? Reference->GetObjectPropertyValue(Value) : nullptr;
			const TCHAR* const End = Property->ImportText_Direct(*Line.Value, Value, Object, PPF_None, &Errors);
			if (End && *FPropertyTextReader::SkipSpace(End))
			{
				Report(File, Line.Number, FString::Printf(TEXT("%s: expected nothing behind the value, found '%s'"), *Line.Key, *FString(End).Left(60)));
			}
			// Only a null value is undone. The part may still be replaced by another object, and a
			// reference to something that is not a default part of this object may be cleared.
			if (Old && Old->IsDefaultSubobject() && Old->GetOuter() == Object && !Reference->GetObjectPropertyValue(Value))
			{
				// The native class, which has made the part, uses it without asking whether it is there.
				Reference->SetObjectPropertyValue(Value, Old);
				Report(File, Line.Number, FString::Printf(TEXT("%s: a part that the native class has made cannot be left out"), *Line.Key));
			}
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------

void FContentFiles::FindPackages(const FString& Root, TArray<FString>& OutPackageNames)
{
	const FString Folder = FPackageName::LongPackageNameToFilename(Root.EndsWith(TEXT("/")) ? Root : Root + TEXT("/"));
	if (Folder.IsEmpty())
	{
		return;
	}
	TArray<FString> Files;
	IFileManager::Get().FindFilesRecursive(Files, *Folder, *(TEXT("*") + FPackageName::GetAssetPackageExtension()), true, false);
	// Gives the same order on each run, which also decides which of two files is kept if their
	// names differ only in capital letters.
	Files.Sort();
	TSet<FName> Known;
	for (const FString& File : Files)
	{
		FString PackageName;
		if (!FPackageName::TryConvertFilenameToLongPackageName(File, PackageName))
		{
			continue;
		}
		if (PackageName.Contains(TEXT("/.")))
		{
			continue; // a hidden file or folder, such as editors and archives leave
		}
		if (!FPackageName::IsValidLongPackageName(PackageName))
		{
			Get().LeaveOut(File, TEXT("its path has a space, a dot or another sign that the name of a package cannot have"));
			continue;
		}
		bool bIsKnown = false;
		Known.Add(FName(*PackageName), &bIsKnown); // Names of packages do not tell capital letters from small ones.
		if (bIsKnown)
		{
			Get().LeaveOut(File, TEXT("another file has the same name, with other capital letters"));
			continue;
		}
		OutPackageNames.Add(PackageName);
	}
}

// Lists what a package contains by parsing its file, without making a class or an object. A
// package that is missing or cannot be read adds nothing. A map gives one entry for its world; the
// other sections of a map, such as Actor, give none.
void FContentFiles::ReadEntries(const FString& PackageName, TArray<FContentEntry>& OutEntries)
{
	FString Filename;
	FString Text;
	if (!FPackageName::DoesPackageExist(PackageName, &Filename) || !FFileHelper::LoadFileToString(Text, *Filename))
	{
		return;
	}
	// Errors are reported when the package is loaded, and not here.
	FContentFile File;
	TArray<FContentFile::FMistake> Mistakes;
	File.Parse(Text, Mistakes);
	for (const FContentSection& Section : File.Sections)
	{
		const bool bIsClass = Section.Kind == TEXT("Class");
		if (Section.Kind == TEXT("World"))
		{
			FContentEntry& Entry = OutEntries.AddDefaulted_GetRef();
			Entry.PackageName = FName(*PackageName);
			Entry.ObjectName = FPackageName::GetShortFName(PackageName);
			Entry.ClassPath = TEXT("/Script/Engine.World");
		}
		else if (bIsClass || Section.Kind == TEXT("Object"))
		{
			FContentEntry& Entry = OutEntries.AddDefaulted_GetRef();
			Entry.PackageName = FName(*PackageName);
			// For /Game/Props/Lamp a class is listed as Lamp_C, the name that MakeClass gives it,
			// while an object is listed under the name in its heading.
			Entry.ObjectName = bIsClass ? FName(*(FPackageName::GetShortName(PackageName) + TEXT("_C"))) : FName(*Section.Name);
			// For a class this is the path of its parent, and for an object the path of the class
			// it is made of.
			Entry.ClassPath = bIsClass ? Section.Name : Section.FindWord(TEXT("Class"));
			Entry.bIsClass = bIsClass;
			for (const TPair<FName, FString>& Word : Section.Words)
			{
				Entry.Tags.Add(Word.Key, Word.Value);
			}
		}
	}
}

int32 FContentFiles::LoadAll(const FString& Root)
{
	// The result is the growth of this count, so mistakes from earlier loads are not included.
	const int32 Before = GetNumMistakes();
	TArray<FString> PackageNames;
	FindPackages(Root, PackageNames);
	for (const FString& PackageName : PackageNames)
	{
		LoadPackage(PackageName);
		// For /Game/Props/Lamp this gives /Game/Props/Lamp.Lamp_C. A package that holds only
		// objects has no such class and is skipped.
		const FString ClassPath = PackageName + TEXT(".") + FPackageName::GetShortName(PackageName) + TEXT("_C");
		if (const UClass* const Class = FindObject<UClass>(nullptr, *ClassPath))
		{
			// The default object is made on first request, so asking for it here brings up
			// mistakes in the defaults as well.
			Class->GetDefaultObject();
		}
	}
	return GetNumMistakes() - Before;
}
