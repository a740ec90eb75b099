/*
 * Implements the common behaviour of objects: loading and destruction steps, renaming, archetypes,
 * serialization, network naming and calls by name. Archetypes link several of these, because
 * tagged serialization uses them as the defaults of an object. Calls from the console are parsed
 * into a parameter block and then pass through ProcessEvent, which decides whether a function is
 * sent, run here, or both.
 */
#include "UObject/Object.h"

#include "HAL/UnrealMemory.h"
#include "Logging/LogMacros.h"
#include "Misc/AssertionMacros.h"
#include "Misc/Guid.h"
#include "Misc/OutputDevice.h"
#include "Misc/Parse.h"
#include "Misc/WorldAccessCheck.h"
#include "TemplateSubobjects.h"
#include "UObject/CoreNet.h"
#include "UObject/ObjectSaveContext.h"
#include "UObject/Package.h"
#include "UObject/PrimaryAssetId.h"
#include "UObject/UObjectArray.h"
#include "UObject/UObjectHash.h"
#include "UObject/UnrealType.h"
#include "ObjectFactory.h"

DEFINE_LOG_CATEGORY_STATIC(LogObject, Log, All);

UObject* UObject::CreateDefaultSubobject(FName SubobjectFName, UClass* ReturnType, UClass* ClassToCreateByDefault, bool bIsRequired, bool bIsTransient)
{
	return FObjectInitializer::Get().CreateDefaultSubobject(this, SubobjectFName, ReturnType, ClassToCreateByDefault, bIsRequired, bIsTransient);
}

// ---------------------------------------------------------------------------------------------------------------------
// Life

void UObject::PostLoad() { ClearFlags(RF_NeedPostLoad); }

void UObject::ConditionalPostLoad()
{
	if (HasAnyFlags(RF_NeedPostLoad))
	{
		// Cleared before the call, so that a nested call from within PostLoad does not run it
		// again.
		ClearFlags(RF_NeedPostLoad);
		PostLoad();
	}
}

void UObject::BeginDestroy() { SetFlags(RF_BeginDestroyed); }

void UObject::FinishDestroy() { SetFlags(RF_FinishDestroyed); }

// Returns true only for the call that really starts the destruction. The flag is set before
// BeginDestroy, so an override that leads back here does not start it twice.
bool UObject::ConditionalBeginDestroy()
{
	if (HasAnyFlags(RF_BeginDestroyed))
	{
		return false;
	}
	SetFlags(RF_BeginDestroyed);
	BeginDestroy();
	return true;
}

bool UObject::ConditionalFinishDestroy()
{
	if (HasAnyFlags(RF_FinishDestroyed))
	{
		return false;
	}
	SetFlags(RF_FinishDestroyed);
	FinishDestroy();
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Names, archetypes and subobjects

bool UObject::Rename(const TCHAR* NewName, UObject* NewOuter, uint32 Flags)
{
	UObject* Outer = NewOuter ? NewOuter : GetOuter();
	FName Name = NewName ? FName(NewName) : GetFName();
	const UObject* Present = StaticFindObjectFast(nullptr, Outer, Name);
	// Names compare without regard to case, but the display index tells spellings apart. Renaming
	// "door" to "Door" therefore goes on, although the object found is this one.
	if (Present == this && Name.GetDisplayIndex() == GetFName().GetDisplayIndex())
	{
		return true;
	}
	if (Present && Present != this)
	{
		// A name that was asked for is never replaced by another. Only when the object keeps its
		// name and moves to an outer where that is taken does it get a generated one.
		if (NewName)
		{
			UE_LOG(LogObject, Error, TEXT("%s cannot be renamed to %s, because that name is taken"), *GetFullName(), NewName);
			return false;
		}
		Name = FObjectFactory::MakeName(Outer, GetClass(), FName());
	}
	if (NewName)
	{
		FObjectFactory::NoteName(Name);
	}

	UObject* OldOuter = OuterPrivate;
	const FName OldName = NamePrivate;
	{
		std::lock_guard Guard(GUObjectArray.Lock);
		// The array finds the object by its index alone, so it is unlinked while it still has its
		// old name and outer, and linked again once both are new. The lock keeps other threads
		// that take it from seeing the state in between.
		GUObjectArray.UnlinkName(InternalIndex);
		GUObjectArray.UnlinkOuter(InternalIndex);
		NamePrivate = Name;
		OuterPrivate = Outer;
		GUObjectArray.LinkName(InternalIndex);
		GUObjectArray.LinkOuter(InternalIndex);
	}
	// Called after the lock is released, with the old outer and name, which the object itself no
	// longer knows.
	PostRename(OldOuter, OldName);
	return true;
}

// Finds the object whose values serve as defaults. For a default object that is the default object
// of the parent class, or null at the top. For a part of another object it is the part of the same
// name in the outer's archetype, then a template of the outer's class, and at last the default
// object of its own class. A part "Mesh" of a door thus takes its defaults from "Mesh" in the
// door's archetype.
UObject* UObject::GetArchetypeFromRequiredInfo(const UClass* Class, const UObject* Outer, FName Name, EObjectFlags ObjectFlags)
{
	if (ObjectFlags & RF_ClassDefaultObject)
	{
		const UClass* Parent = Class->GetSuperClass();
		return Parent ? Parent->GetDefaultObject() : nullptr;
	}
	if (Outer && Outer->GetClass() != UPackage::StaticClass())
	{
		if (UObject* OuterArchetype = Outer->GetArchetype())
		{
			if (UObject* Part = TemplateSubobjects::Find(OuterArchetype, Name))
			{
				// A part of an unrelated class may share the name. Its layout would not fit, so it
				// is passed over.
				if (Class->IsChildOf(Part->GetClass()))
				{
					return Part;
				}
			}
		}
		if (UObject* Template = Outer->GetClass()->FindArchetype(Class, Name))
		{
			return Template;
		}
	}
	return Class->GetDefaultObject();
}

UObject* UObject::GetArchetype() const { return GetArchetypeFromRequiredInfo(GetClass(), GetOuter(), GetFName(), GetFlags()); }

bool UObject::IsBasedOnArchetype(const UObject* const SomeObject) const
{
	if (!SomeObject || SomeObject == this)
	{
		return false;
	}
	// Ends because each chain leads to default objects, then up the parent classes to the one
	// without a parent.
	for (const UObject* Template = GetArchetype(); Template; Template = Template->GetArchetype())
	{
		if (Template == SomeObject)
		{
			return true;
		}
	}
	return false;
}

void UObject::GetDefaultSubobjects(TArray<UObject*>& OutDefaultSubobjects) const
{
	// Earlier contents of the array are dropped, even if no part is found.
	OutDefaultSubobjects.Empty();
	ForEachObjectWithOuter(
		this,
		[&](UObject* Part)
		{
			if (Part->IsDefaultSubobject())
			{
				OutDefaultSubobjects.Add(Part);
			}
		},
		false);
}

UObject* UObject::GetDefaultSubobjectByName(FName ToFind) const
{
	UObject* Part = StaticFindObjectFast(nullptr, const_cast<UObject*>(this), ToFind);
	// An object of that name that was not made as a default subobject counts as not found.
	return Part && Part->IsDefaultSubobject() ? Part : nullptr;
}

void UObject::CallAddReferencedObjects(FReferenceCollector& Collector)
{
	if (GetClass()->ClassAddReferencedObjects)
	{
		GetClass()->ClassAddReferencedObjects(this, Collector);
	}
}

void UObject::Serialize(FArchive& Ar)
{
	SerializeScriptProperties(Ar);
	if (Ar.IsLoading() || Ar.IsSaving())
	{
		// A file may store a GUID for an object to which lazy pointers refer. It is read and ignored here, and never written.
		bool bHasGuid = false;
		Ar << bHasGuid;
		// When saving, the flag is still false, so only the flag is written. When loading, the
		// GUID must be consumed, or whatever follows would be read from the wrong position.
		if (bHasGuid)
		{
			FGuid Guid;
			Ar << Guid;
		}
	}
}

void UObject::SerializeScriptProperties(FArchive& Ar) const
{
	uint8* const Data = reinterpret_cast<uint8*>(const_cast<UObject*>(this));
	if ((Ar.IsLoading() || Ar.IsSaving()) && !Ar.WantBinaryPropertySerialization())
	{
		// Tagged properties are handled relative to the archetype. Its class is passed along
		// because it may be a parent of this class and lack some properties. The archetype is null
		// for the default object at the top.
		UObject* const Defaults = GetArchetype();
		GetClass()->SerializeTaggedProperties(Ar, Data, Defaults ? Defaults->GetClass() : nullptr, reinterpret_cast<uint8*>(Defaults));
	}
	else
	{
		GetClass()->SerializeBin(Ar, Data);
	}
}

void UObject::PreSave(FObjectPreSaveContext SaveContext) {}

FPrimaryAssetId UObject::GetPrimaryAssetId() const { return FPrimaryAssetId(); }

// Splits at the first colon: "Map:Arena" gives the type "Map" and the name "Arena", and "A:B:C"
// gives "A" and "B:C". Without a colon the result is a default id.
FPrimaryAssetId FPrimaryAssetId::ParseTypeAndName(const TCHAR* TypeAndName)
{
	const FString Text(TypeAndName);
	int32 Colon;
	return Text.FindChar(TEXT(':'), Colon) ? FPrimaryAssetId(FPrimaryAssetType(*Text.Left(Colon)), FName(*Text.Mid(Colon + 1))) : FPrimaryAssetId();
}

// ---------------------------------------------------------------------------------------------------------------------
// World and network

UWorld* UObject::GetWorld() const { return GetOuter() ? GetOuter()->GetWorld() : nullptr; }

bool UObject::IsNameStableForNetworking() const
{
	return HasAnyFlags(EObjectFlags(RF_WasLoaded | RF_DefaultSubObject | RF_ClassDefaultObject)) || IsNative() || GetClass() == UPackage::StaticClass();
}

// One unstable outer spoils the whole path. A default subobject has a stable name itself, but not
// a stable full name if its outer was created at run time under a name of its own.
bool UObject::IsFullNameStableForNetworking() const { return IsNameStableForNetworking() && (!GetOuter() || GetOuter()->IsFullNameStableForNetworking()); }

bool UObject::IsSupportedForNetworking() const { return IsFullNameStableForNetworking(); }

// ---------------------------------------------------------------------------------------------------------------------
// Functions

UFunction* UObject::FindFunction(FName InName) const { return GetClass()->FindFunctionByName(InName); }

UFunction* UObject::FindFunctionChecked(FName InName) const
{
	UFunction* Result = FindFunction(InName);
	checkf(Result, TEXT("%s has no function %s"), *GetClass()->GetPathName(), *InName.ToString());
	return Result;
}

void UObject::ProcessEvent(UFunction* Function, void* Parms)
{
	// Calls on such objects are dropped silently. An object that has only begun its destruction
	// still receives them.
	if (HasAnyFlags(EObjectFlags(RF_Unreachable | RF_FinishDestroyed)))
	{
		return;
	}
	if (Function->HasAnyFunctionFlags(FUNC_Net))
	{
		const int32 Callspace = GetFunctionCallspace(Function, nullptr);
		// The check also runs if nobody receives the multicast, so that a test world without clients finds the fault.
		CheckWorldAccessIf((Callspace & FunctionCallspace::Remote) || Function->HasAnyFunctionFlags(FUNC_NetMulticast), TEXT("Sending a remote call"));
		// Remote and Local are separate bits, and both may be set. Sending comes first, because
		// the local run may change Parms. With neither bit the call ends here.
		if (Callspace & FunctionCallspace::Remote)
		{
			CallRemoteFunction(Function, Parms, nullptr, nullptr);
		}
		if (!(Callspace & FunctionCallspace::Local))
		{
			return;
		}
	}
	Function->Invoke(this, Parms);
}

bool UObject::ProcessConsoleExec(const TCHAR* Cmd, FOutputDevice& Ar, UObject* Executor) { return CallFunctionByNameWithArguments(Cmd, Ar, Executor); }

// The result tells whether the command named a callable function, not whether it ran. It is also
// true when an argument is missing or malformed; the reason then goes to Ar.
bool UObject::CallFunctionByNameWithArguments(const TCHAR* Cmd, FOutputDevice& Ar, UObject* Executor, bool bForceCallWithNonExec)
{
	FString FunctionText;
	if (!FParse::Token(Cmd, FunctionText, true))
	{
		return false;
	}
	// FNAME_Find only looks the name up, so mistyped commands do not fill the name table.
	const FName FunctionName(*FunctionText, FNAME_Find);
	UFunction* Function = FunctionName.IsNone() ? nullptr : FindFunction(FunctionName);
	if (!Function || (!Function->HasAnyFunctionFlags(FUNC_Exec) && !bForceCallWithNonExec))
	{
		return false;
	}

	TArray<FProperty*> Inputs;
	for (TFieldIterator<FProperty> It(Function); It; ++It)
	{
		// Pure outputs take no argument from the text, but parameters passed by reference are
		// inputs as well.
		if (!It->HasAnyPropertyFlags(CPF_ReturnParm) && (!It->HasAnyPropertyFlags(CPF_OutParm) || It->HasAnyPropertyFlags(CPF_ReferenceParm)))
		{
			Inputs.Add(*It);
		}
	}

	TArray<uint8, TInlineAllocator<256>> Parms;
	// The extra byte keeps the buffer from being empty for a function without parameters.
	Parms.AddZeroed(Function->ParmsSize + 1);
	Function->InitializeStruct(Parms.GetData());
	// Failures only clear this flag instead of returning, because the initialized parameters must
	// still be destroyed at the end.
	bool bReadAll = true;
	for (int32 Index = 0; Index < Inputs.Num() && bReadAll; ++Index)
	{
		FProperty* Property = Inputs[Index];
		const FObjectPropertyBase* ObjectProperty = CastField<FObjectPropertyBase>(Property);
		// The executor fills a leading world context parameter without using up a token, so the
		// first word typed goes to the next parameter.
		if (ObjectProperty && Index == 0 && Executor && Executor->IsA(ObjectProperty->PropertyClass) && Property->HasMetaData(TEXT("WorldContext")))
		{
			ObjectProperty->SetObjectPropertyValue(Property->ContainerPtrToValuePtr<void>(Parms.GetData()), Executor);
			continue;
		}

		// The last argument takes the rest of the line if it is a text, so that it needs no quotes.
		FString Argument;
		const bool bTakesRest = Index == Inputs.Num() - 1 && Property->IsA<FStrProperty>();
		if (bTakesRest)
		{
			// For "Say Bob hello there" with two text parameters, the second gets "hello there".
			// Quotes around the whole rest are removed.
			Argument = FString(Cmd).TrimStartAndEnd().TrimQuotes();
		}
		else
		{
			FParse::Token(Cmd, Argument, true);
		}
		if (Argument.IsEmpty())
		{
			const FString DefaultKey = TEXT("CPP_Default_") + Property->GetName();
			// A default from the metadata stands in for a missing argument. Without one, only a
			// text at the end may stay empty.
			if (Function->HasMetaData(*DefaultKey))
			{
				Argument = Function->GetMetaData(*DefaultKey);
			}
			else if (!bTakesRest)
			{
				Ar.Logf(TEXT("'%s' needs a value for %s"), *FunctionText, *Property->GetName());
				bReadAll = false;
			}
		}
		if (Property->IsA<FStrProperty>())
		{
			*Property->ContainerPtrToValuePtr<FString>(Parms.GetData()) = Argument;
		}
		else if (bReadAll && !Property->ImportText_InContainer(*Argument, Parms.GetData(), this, 0, &Ar))
		{
			Ar.Logf(TEXT("'%s' cannot take '%s' for %s"), *FunctionText, *Argument, *Property->GetName());
			bReadAll = false;
		}
	}
	if (bReadAll)
	{
		// Takes the same way as other calls, so a network function typed here may be sent too.
		// Results left in Parms are destroyed unread.
		ProcessEvent(Function, Parms.GetData());
	}
	Function->DestroyStruct(Parms.GetData());
	return true;
}
