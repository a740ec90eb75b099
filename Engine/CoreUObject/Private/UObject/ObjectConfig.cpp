/*
 * Moves the config properties of objects to and from text in the sections of config files. Loading
 * works out the file, section and key of each property element and imports the text straight into
 * the object's memory. Saving derives them in the same way, so it writes where loading will look,
 * and flushes the files it touched at the end. A key that is absent leaves the value as it was, so
 * the defaults must be in place before loading. Import errors go either to a device that adds the
 * file and section, or to one that drops them.
 */
#include "Logging/LogMacros.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/OutputDeviceNull.h"
#include "Misc/Paths.h"
#include "UObject/Object.h"
#include "UObject/UnrealType.h"

DEFINE_LOG_CATEGORY_STATIC(LogObjectConfig, Log, All);

namespace
{
	/** Writes the file and the section before each error in a value. */
	class FConfigErrors : public FOutputDevice
	{
	public:
		FConfigErrors(const FString& InFile, const FString& InSection)
			: File(InFile)
			, Section(InSection)
		{}

		// The verbosity that the importer passes is not used, so each message becomes a warning.
		void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) override
		{
			UE_LOG(LogObjectConfig, Warning, TEXT("%s [%s] %s"), *File, *Section, V);
		}

	private:
		// Both members are references, so the strings must outlive this device. LoadConfig
		// declares them just before it, in the same pass of its loop.
		const FString& File;
		const FString& Section;
	};

	bool IsList(const FProperty* Property) { return Property->IsA<FArrayProperty>() || Property->IsA<FSetProperty>() || Property->IsA<FMapProperty>(); }

	// An element of a fixed-size array has its index in the key. With ArrayDim 3, the last element
	// of Speed has the key "Speed[2]", while a single value has the key "Speed".
	FString GetKey(const FProperty* Property, int32 Index)
	{
		return Property->ArrayDim > 1 ? FString::Printf(TEXT("%s[%d]"), *Property->GetName(), Index) : Property->GetName();
	}

	/** Returns the name of an object's section. That is the name of its class, or of the object itself if each object has its own section. */
	FString GetSection(const UObject* Object, const UClass* Class)
	{
		FString Section;
		// The default object of such a class stands for no single object, so it uses the section
		// of the class.
		if (Class->HasAnyClassFlags(CLASS_PerObjectConfig) && !Object->HasAnyFlags(RF_ClassDefaultObject))
		{
			// An object Door1 of class Door starts with the section "Door1 Door". The override
			// gets this string and may change it before it is returned.
			Section = Object->GetName() + TEXT(" ") + Class->GetName();
			const_cast<UObject*>(Object)->OverridePerObjectConfigSection(Section);
		}
		else
		{
			Section = Class->GetPathName();
			const_cast<UObject*>(Object)->OverrideConfigSection(Section);
		}
		return Section;
	}

	/** Reads a list that is written in one line, as ((A=1),(A=2)), or with one line for each element. */
	void ImportList(const FProperty* Property, void* Value, const TArray<FString>& Texts, UObject* Object, FOutputDevice& Errors)
	{
		if (Texts.Num() == 1 && Texts[0].StartsWith(TEXT("((")))
		{
			// A single element cannot look like this, so it is the whole list. After an error, the elements before it are kept.
			Property->ImportText_Direct(*Texts[0], Value, Object, PPF_None, &Errors);
			return;
		}
		// One text in parentheses is ambiguous: "(1,2)" may be a whole list, and "(A=1)" a list
		// with one struct. It is first tried as a whole list, without messages, because a failure
		// is expected here.
		if (Texts.Num() == 1 && (Texts[0].IsEmpty() || Texts[0][0] == '('))
		{
			FOutputDeviceNull Quiet;
			if (Property->ImportText_Direct(*Texts[0], Value, Object, PPF_None, &Quiet))
			{
				return;
			}
		}
		// Removes the old elements and whatever the failed attempt may have left, so that the
		// texts replace the list and do not add to it.
		Property->ClearElement(Value);
		for (const FString& Text : Texts)
		{
			Property->ImportChangedList(*Text, Value, '.', Object, PPF_None, &Errors);
		}
	}

	void ExportList(const FProperty* Property, const void* Value, TArray<FString>& Texts)
	{
		// An array gives one text for each element, and none if it is empty. Sets and maps give a
		// single text that holds all elements.
		if (const FArrayProperty* const ArrayProperty = CastField<FArrayProperty>(Property))
		{
			const FScriptArrayHelper Array(ArrayProperty, Value);
			for (int32 Index = 0; Index < Array.Num(); ++Index)
			{
				ArrayProperty->Inner->ExportTextItem_Direct(Texts.AddDefaulted_GetRef(), Array.GetRawPtr(Index), nullptr, nullptr, PPF_Delimited);
			}
		}
		else
		{
			Property->ExportTextItem_Direct(Texts.AddDefaulted_GetRef(), Value, nullptr, nullptr, PPF_None);
		}
	}
}

void UObject::LoadConfig(UClass* ConfigClass, const TCHAR* Filename, uint32 PropagationFlags, FProperty* PropertyToLoad)
{
	UClass* const Class = ConfigClass ? ConfigClass : GetClass();
	if (!GConfig || !Class->HasAnyClassFlags(CLASS_Config))
	{
		return;
	}
	const FString OwnFile = Filename ? FString(Filename) : Class->GetConfigName();
	const FString OwnSection = GetSection(this, Class);
	// The default object has already told the mistakes in a section that all objects of the class read.
	const bool bHasOwnErrors = HasAnyFlags(RF_ClassDefaultObject) || Class->HasAnyClassFlags(CLASS_PerObjectConfig) || Filename;

	for (FProperty* Property = Class->PropertyLink; Property; Property = Property->PropertyLinkNext)
	{
		if (!Property->HasAnyPropertyFlags(CPF_Config) || (PropertyToLoad && Property != PropertyToLoad))
		{
			continue;
		}
		// A global property belongs to the class that declares it, so subclasses share one value
		// in that class's section. A file name from the caller replaces the file, but not this
		// section.
		const bool bGlobal = Property->HasAnyPropertyFlags(CPF_GlobalConfig);
		const FString File = bGlobal && !Filename ? Property->GetOwnerClass()->GetConfigName() : OwnFile;
		const FString Section = bGlobal ? Property->GetOwnerClass()->GetPathName() : OwnSection;
		FConfigErrors OwnErrors(File, Section);
		FOutputDeviceNull Quiet;
		FOutputDevice& Errors = bHasOwnErrors ? static_cast<FOutputDevice&>(OwnErrors) : Quiet;

		for (int32 Index = 0; Index < Property->ArrayDim; ++Index)
		{
			const FString Key = GetKey(Property, Index);
			void* const Value = Property->ContainerPtrToValuePtr<void>(this, Index);
			if (IsList(Property))
			{
				TArray<FString> Texts;
				// A saved empty list comes back as the single text "()", so it is imported and
				// empties the list. No text at all means that the key is not set.
				if (GConfig->GetArray(*Section, *Key, Texts, File) > 0)
				{
					ImportList(Property, Value, Texts, this, Errors);
				}
			}
			else
			{
				FString Text;
				if (GConfig->GetString(*Section, *Key, Text, File))
				{
					Property->ImportText_Direct(*Text, Value, this, PPF_None, &Errors);
				}
			}
		}
	}
}

// Nothing is reset first, so a value whose key has been removed from the file keeps its current
// state.
void UObject::ReloadConfig(UClass* ConfigClass, const TCHAR* Filename, uint32 PropagationFlags, FProperty* PropertyToLoad)
{
	LoadConfig(ConfigClass, Filename, PropagationFlags, PropertyToLoad);
}

void UObject::SaveConfig(uint64 RequiredPropertyFlags, const TCHAR* Filename, FConfigCacheIni* Config, bool bAllowCopyToDefaultObject)
{
	UClass* const Class = GetClass();
	Config = Config ? Config : GConfig;
	if (!Config || !Class->HasAnyClassFlags(CLASS_Config))
	{
		return;
	}
	const FString OwnFile = Filename ? FString(Filename) : Class->GetConfigName();
	const FString OwnSection = GetSection(this, Class);
	const bool bPerObject = Class->HasAnyClassFlags(CLASS_PerObjectConfig);
	UObject* const Defaults = Class->GetDefaultObject();

	TArray<FString> Files;
	for (FProperty* Property = Class->PropertyLink; Property; Property = Property->PropertyLinkNext)
	{
		// A property needs all of the required flags as well as CPF_Config, whereas loading looks
		// for CPF_Config alone.
		if (!Property->HasAllPropertyFlags(RequiredPropertyFlags | CPF_Config))
		{
			continue;
		}
		// Keeps the default object in step with the section that the class shares. With a section
		// for each object, the values concern this object alone, so they are not copied.
		if (bAllowCopyToDefaultObject && this != Defaults && !bPerObject)
		{
			Property->CopyCompleteValue_InContainer(Defaults, this);
		}
		const bool bGlobal = Property->HasAnyPropertyFlags(CPF_GlobalConfig);
		const FString File = bGlobal && !Filename ? Property->GetOwnerClass()->GetConfigName() : OwnFile;
		const FString Section = bGlobal ? Property->GetOwnerClass()->GetPathName() : OwnSection;
		// Global properties may go to the files of several base classes. Collecting each file once
		// lets the loop at the end flush it a single time, after all its values are set.
		Files.AddUnique(File);

		for (int32 Index = 0; Index < Property->ArrayDim; ++Index)
		{
			const FString Key = GetKey(Property, Index);
			const void* const Value = Property->ContainerPtrToValuePtr<void>(this, Index);
			if (IsList(Property))
			{
				TArray<FString> Texts;
				ExportList(Property, Value, Texts);
				// An empty list is written as an empty value, so that it differs from one that is not set.
				Texts.Num() > 0 ? Config->SetArray(*Section, *Key, Texts, File) : Config->SetString(*Section, *Key, TEXT("()"), File);
			}
			else
			{
				FString Text;
				Property->ExportTextItem_Direct(Text, Value, nullptr, this, PPF_None);
				Config->SetString(*Section, *Key, *Text, File);
			}
		}
	}
	for (const FString& File : Files)
	{
		Config->Flush(false, File);
	}
}
