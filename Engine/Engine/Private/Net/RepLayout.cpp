/*
 * Collects which properties of a class are replicated, lays them out, and writes the changed ones
 * of an object for each connection. The registration functions fill a list, from which
 * CreateFromClass builds the items of a layout. FReplicatedObject keeps a shadow copy of the
 * values and a version number for each item. Update compares the object with the shadow and raises
 * versions; Write then sends the items whose version is above the one the caller passes. So Update
 * has to run before Write for new values to go out.
 */
#include "Net/RepLayout.h"

#include "Engine/PackageMapClient.h"
#include "GameFramework/Actor.h"
#include "Net/UnrealNetwork.h"
#include "NetPrivate.h"
#include "UObject/Package.h"
#include "UObject/UnrealType.h"

// ---------------------------------------------------------------------------------------------------------------------
// Registration of properties

FProperty* GetReplicatedProperty(const UClass* CallingClass, const UClass* PropClass, const FName& PropName)
{
	checkf(CallingClass->IsChildOf(PropClass), TEXT("%s registers properties of %s, which is not a base class of it"), *CallingClass->GetName(),
		*PropClass->GetName());
	FProperty* Property = PropClass->FindPropertyByName(PropName);
	checkf(Property, TEXT("%s has no property %s"), *PropClass->GetName(), *PropName.ToString());
	checkf(Property->HasAnyPropertyFlags(CPF_Net), TEXT("%s.%s is registered, but not marked as replicated"), *PropClass->GetName(), *PropName.ToString());
	return Property;
}

// Each element of a static array has a RepIndex of its own and gets its own entry. Registering
// again with the same condition changes nothing.
void RegisterReplicatedLifetimeProperty(const FProperty* ReplicatedProperty, TArray<FLifetimeProperty>& OutLifetimeProps, const FDoRepLifetimeParams& Params)
{
	for (int32 Index = 0; Index < ReplicatedProperty->ArrayDim; ++Index)
	{
		const FLifetimeProperty New(ReplicatedProperty->RepIndex + Index, Params.Condition, Params.RepNotifyCondition, Params.bIsPushBased);
		if (const FLifetimeProperty* Known = OutLifetimeProps.FindByKey(New))
		{
			checkf(Known->Condition == New.Condition, TEXT("%s is registered twice, with different conditions"), *ReplicatedProperty->GetName());
			continue;
		}
		OutLifetimeProps.Add(New);
	}
}

// Unlike registration, this overrides the condition of a known entry, and adds the entry if there
// is none. Registering the property afterwards with another condition fails the check there.
void ResetReplicatedLifetimeProperty(
	const UClass* ThisClass, const UClass* PropertyClass, FName PropertyName, ELifetimeCondition LifetimeCondition, TArray<FLifetimeProperty>& OutLifetimeProps)
{
	const FProperty* Property = GetReplicatedProperty(ThisClass, PropertyClass, PropertyName);
	for (int32 Index = 0; Index < Property->ArrayDim; ++Index)
	{
		FLifetimeProperty New(Property->RepIndex + Index, LifetimeCondition);
		if (FLifetimeProperty* Known = OutLifetimeProps.FindByKey(New))
		{
			Known->Condition = LifetimeCondition;
		}
		else
		{
			OutLifetimeProps.Add(New);
		}
	}
}

// The entries stay in the list with COND_Never, and CreateFromClass leaves them out of the layout.
void DisableReplicatedLifetimeProperty(const UClass* ThisClass, const UClass* PropertyClass, FName PropertyName, TArray<FLifetimeProperty>& OutLifetimeProps)
{
	ResetReplicatedLifetimeProperty(ThisClass, PropertyClass, PropertyName, COND_Never, OutLifetimeProps);
}

uint32 FReplicationFlags::GetConditions() const
{
	// Bit N of the result stands for the condition with the value N, so Write can test an item
	// with one shift. The conditions that are always set here are not decided by these flags. For
	// an owner that does not simulate, after the first update, COND_OwnerOnly and
	// COND_AutonomousOnly are set, but COND_SkipOwner and COND_InitialOnly are not.
	const auto Bit = [](ELifetimeCondition Condition, bool bHolds) { return bHolds ? 1u << Condition : 0u; };
	return Bit(COND_None, true) | Bit(COND_Custom, true) | Bit(COND_SkipReplay, true) | Bit(COND_Dynamic, true) | Bit(COND_NetGroup, true)
		| Bit(COND_InitialOnly, bNetInitial) | Bit(COND_OwnerOnly, bNetOwner) | Bit(COND_SkipOwner, !bNetOwner) | Bit(COND_ReplayOrOwner, bNetOwner)
		| Bit(COND_InitialOrOwner, bNetInitial || bNetOwner) | Bit(COND_SimulatedOnly, bNetSimulated) | Bit(COND_SimulatedOnlyNoReplay, bNetSimulated)
		| Bit(COND_AutonomousOnly, !bNetSimulated) | Bit(COND_SimulatedOrPhysics, bNetSimulated || bRepPhysics)
		| Bit(COND_SimulatedOrPhysicsNoReplay, bNetSimulated || bRepPhysics);
}

// ---------------------------------------------------------------------------------------------------------------------
// Layouts

/** Returns whether the written bytes depend only on the value and on the GUIDs of the server, and not on the connection. */
static bool IsShared(const FProperty* Property)
{
	if (const FArrayProperty* Array = CastField<FArrayProperty>(Property))
	{
		return IsShared(Array->Inner);
	}
	const FStructProperty* StructProperty = CastField<FStructProperty>(Property);
	if (!StructProperty)
	{
		return true;
	}
	const UScriptStruct* Struct = StructProperty->Struct;
	const ICppStructOps* Ops = Struct->GetCppStructOps();
	// A native serializer may write something else for each connection, so its struct counts as
	// shared only if it declares that, or belongs to the core package.
	if (Ops && Ops->HasNetSerializer())
	{
		static const FName OwnPackage = TEXT("/Script/CoreUObject");
		return Ops->HasNetSharedSerialization() || Struct->GetOutermost()->GetFName() == OwnPackage;
	}
	for (TFieldIterator<FProperty> It(Struct); It; ++It)
	{
		// Skipped members are not written, so they cannot make the bytes differ. One member that
		// is not shared spoils the whole struct.
		if (!It->HasAnyPropertyFlags(CPF_RepSkip) && !IsShared(*It))
		{
			return false;
		}
	}
	return true;
}

TSharedPtr<FRepLayout> FRepLayout::CreateFromClass(UClass* Class)
{
	TSharedPtr<FRepLayout> Result = MakeShared<FRepLayout>();
	TArray<FLifetimeProperty> Registered;
	Class->GetDefaultObject()->GetLifetimeReplicatedProps(Registered);
	// Items, shadow offsets and the order of writing follow the RepIndex, whatever the order of
	// registration.
	Registered.Sort([](const FLifetimeProperty& A, const FLifetimeProperty& B) { return A.RepIndex < B.RepIndex; });

	// Indices that are not registered, or have COND_Never, keep INDEX_NONE, which callers of
	// FindItem must expect.
	Result->ItemsByRepIndex.Init(INDEX_NONE, Class->ClassReps.Num());
	for (const FLifetimeProperty& Lifetime : Registered)
	{
		if (Lifetime.Condition == COND_Never)
		{
			continue;
		}
		const FRepRecord& Record = Class->ClassReps[Lifetime.RepIndex];
		FItem Item;
		Item.Property = Record.Property;
		// For element 2 of a static array at offset 100, with elements of 4 bytes, this gives 108.
		Item.Offset = Record.Property->GetOffset_ForInternal() + Record.Index * Record.Property->ElementSize;
		// If 5 bytes are taken and the property needs an alignment of 4, its shadow starts at 8.
		Item.ShadowOffset = Align(Result->ShadowSize, FMath::Max(Record.Property->GetMinAlignment(), 1));
		Item.RepIndex = Lifetime.RepIndex;
		Item.Condition = Lifetime.Condition;
		Item.NotifyCondition = Lifetime.RepNotifyCondition;
		Item.bIsPushBased = Lifetime.bIsPushBased;
		// Watched items are push-based properties declared in the package of AActor. Update can
		// compare them even if nobody marked them.
		Item.bIsWatched = Item.bIsPushBased && Record.Property->GetOwnerStruct()->GetOutermost() == AActor::StaticClass()->GetOutermost();
		const FStructProperty* StructProperty = CastField<FStructProperty>(Record.Property);
		const ICppStructOps* Ops = StructProperty ? StructProperty->Struct->GetCppStructOps() : nullptr;
		Item.bIsCustomDelta = Ops && Ops->HasNetDeltaSerializer();
		Item.bIsShared = IsShared(Record.Property);
		// Items with a custom delta get no room in the shadow, so their ShadowOffset must not be
		// used.
		if (!Item.bIsCustomDelta)
		{
			Result->ShadowSize = Item.ShadowOffset + Record.Property->ElementSize;
		}
		// One polled item is enough to make the whole layout count as not push-based.
		Result->bIsPushBased &= !Item.IsPolled();
		Result->ItemsByRepIndex[Lifetime.RepIndex] = Result->Items.Add(Item);
	}
	return Result;
}

TSharedPtr<FRepLayout> FRepLayout::CreateFromStruct(UStruct* Struct)
{
	return MakeShared<FRepLayout>(); // such a struct is written member by member
}

// Nothing in the stream names the members, so both sides must walk the same struct in the same
// order. The loop stops at the first archive error. bHasUnmapped is only ever raised, so the
// caller has to initialize it.
void FRepLayout::SerializePropertiesForStruct(UStruct* Struct, FBitArchive& Ar, UPackageMap* Map, void* Data, bool& bHasUnmapped) const
{
	for (const FProperty* Property = Struct->PropertyLink; Property; Property = Property->PropertyLinkNext)
	{
		for (int32 Index = 0; Index < Property->ArrayDim && !Property->HasAnyPropertyFlags(CPF_RepSkip) && !Ar.IsError(); ++Index)
		{
			bHasUnmapped |= !Property->NetSerializeItem(Ar, Map, Property->ContainerPtrToValuePtr<void>(Data, Index));
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The server's side, for all connections

static void* ValueOf(UObject* Object, const FRepLayout::FItem& Item) { return reinterpret_cast<uint8*>(Object) + Item.Offset; }

// Takes the first snapshot of the object. An item starts with version 1 if clients must be told
// its value, otherwise with 0, so a Write with Since 0 sends just the former.
FReplicatedObject::FReplicatedObject(UObject* InObject, TSharedPtr<FRepLayout> InLayout, std::atomic<UEPushModelPrivate::FDirtyMarks*>& MarksQueue)
	: Object(InObject)
	, Weak(InObject)
	, Layout(InLayout)
	, CustomConditions(InLayout->GetNumRepIndices())
	, Marks(InObject, InLayout->GetNumRepIndices(), MarksQueue)
{
	Marks.Owner = this;
	Shadow = static_cast<uint8*>(FMemory::Malloc(FMath::Max(Layout->GetShadowSize(), 1)));
	Changes.AddZeroed(Layout->GetItems().Num());
	if (const AActor* Actor = Cast<AActor>(Object))
	{
		Actor->GetReplicatedCustomConditionState(CustomConditions);
	}

	// A client creates the object with the defaults of its class. If it has loaded the object instead, the values may differ.
	const bool bTellAll = Object->HasAnyFlags(RF_WasLoaded) || (Object->IsA<AActor>() && Object->IsNameStableForNetworking());
	UObject* Defaults = Object->GetArchetype();
	for (int32 Index = 0; Index < Changes.Num(); ++Index)
	{
		const FRepLayout::FItem& Item = Layout->GetItems()[Index];
		if (Item.bIsCustomDelta)
		{
			bHasCustomDeltas = true;
			// There is no shadow to compare with the defaults, so such an item starts as changed.
			Changes[Index] = 1;
			continue;
		}
		void* const Value = ValueOf(Object, Item);
		// The shadow is raw memory. Types such as strings must be constructed in it before a value
		// can be assigned.
		Item.Property->InitializeElement(Shadow + Item.ShadowOffset);
		Item.Property->CopySingleValue(Shadow + Item.ShadowOffset, Value);
		Changes[Index] = bTellAll || !Item.Property->Identical(Value, ValueOf(Defaults, Item));
	}
}

// Destroys exactly the elements that the constructor initialized, before their memory is freed.
FReplicatedObject::~FReplicatedObject()
{
	for (const FRepLayout::FItem& Item : Layout->GetItems())
	{
		if (!Item.bIsCustomDelta)
		{
			Item.Property->DestroyElement(Shadow + Item.ShadowOffset);
		}
	}
	FMemory::Free(Shadow);
}

void FReplicatedObject::SetActive(uint16 RepIndex, bool bIsActive)
{
	if (CustomConditions.GetActiveState(RepIndex) != bIsActive)
	{
		CustomConditions.SetActiveState(RepIndex, bIsActive);
		if (const int32 Index = Layout->FindItem(RepIndex); Index != INDEX_NONE && bIsActive)
		{
			// Write skips inactive items, so a connection may have missed values. With Version
			// going from 7 to 8, the item counts as changed for a connection that is at 7.
			Changes[Index] = ++Version; // changes between were not recorded
		}
	}
}

// Does its work once per frame, however many connections ask; a call with bLookAtInitial looks
// again. All changes found by one call share one new version.
void FReplicatedObject::Update(uint32 Frame, bool bLookAtWatched, bool bLookAtInitial)
{
	if (UpdatedFrame == Frame && !bLookAtInitial)
	{
		return;
	}
	UpdatedFrame = Frame;
	uint32 NewVersion = Version;
	const auto Look = [this, &NewVersion](int32 Index, bool bWasMarked)
	{
		const FRepLayout::FItem& Item = Layout->GetItems()[Index];
		if (Item.bIsCustomDelta)
		{
			// Without a shadow, a push-based item counts as changed only if it was marked, and a
			// polled one at every look.
			if (bWasMarked || !Item.bIsPushBased)
			{
				Changes[Index] = NewVersion = Version + 1;
			}
			return;
		}
		void* const Value = ValueOf(Object, Item);
		// A mark is only a hint: if the value equals the shadow, the item keeps its version and is
		// not sent again.
		if (!Item.Property->Identical(Value, Shadow + Item.ShadowOffset))
		{
			Item.Property->CopySingleValue(Shadow + Item.ShadowOffset, Value);
			Changes[Index] = NewVersion = Version + 1;
		}
	};
	for (int32 Word = 0; Word < Marks.NumWords(); ++Word)
	{
		// Each round clears the lowest set bit. Bit 3 of word 1 gives the RepIndex 1 * 64 + 3 =
		// 67.
		for (uint64 Marked = Marks.Take(Word); Marked != 0; Marked &= Marked - 1)
		{
			const int32 Index = Layout->FindItem(Word * 64 + int32(FMath::CountTrailingZeros64(Marked)));
			if (Index != INDEX_NONE)
			{
				Look(Index, true);
			}
		}
	}
	for (int32 Index = 0; Index < Changes.Num(); ++Index)
	{
		const FRepLayout::FItem& Item = Layout->GetItems()[Index];
		if (Item.IsPolled() || (bLookAtWatched && Item.bIsWatched) || (bLookAtInitial && Item.Condition == COND_InitialOnly))
		{
			Look(Index, false);
		}
	}
	// Stored last, because Look derives the new version from the old one. If Version is 7 and two
	// items changed, both get 8, and Version becomes 8 once.
	Version = NewVersion;
}

void FReplicatedObject::WriteItem(FNetBitWriter& Writer, UPackageMap* Map, int32 Index) const
{
	const FRepLayout::FItem& Item = Layout->GetItems()[Index];
	// Handles start at 1, so 0 never denotes a property.
	uint32 Handle = Item.RepIndex + 1u;
	Writer.SerializeIntPacked(Handle);
	Item.Property->NetSerializeItem(Writer, Map, ValueOf(Object, Item));
}

// Shared items are written once and their bits reused for connections with the same Since and
// Conditions; the others are written for each connection. Returns whether anything was added.
bool FReplicatedObject::Write(FNetBitWriter& Writer, uint32 Since, uint32 Conditions, UPackageMapClient& SharedMap)
{
	const auto IsWanted = [&](int32 Index)
	{
		const FRepLayout::FItem& Item = Layout->GetItems()[Index];
		return Changes[Index] > Since && !Item.bIsCustomDelta && (Conditions >> Item.Condition & 1) && IsActive(Item);
	};
	if (CachedSince != Since || CachedConditions != Conditions || CachedVersion != Version)
	{
		FNetBitWriter Shared(&SharedMap, 256);
		for (int32 Index = 0; Index < Changes.Num(); ++Index)
		{
			if (IsWanted(Index) && Layout->GetItems()[Index].bIsShared)
			{
				WriteItem(Shared, &SharedMap, Index);
			}
		}
		CachedSince = Since;
		CachedConditions = Conditions;
		CachedVersion = Version;
		NumCachedBits = Shared.GetNumBits();
		CachedBits.Reset();
		CachedBits.Append(Shared.GetData(), int32(Shared.GetNumBytes()));
		// The cached bits may refer to objects by GUID. The GUIDs are kept with them, so that each
		// connection that gets the bits also learns which ones were used.
		CachedGuids = SharedMap.TakeReferenced();
	}

	const int64 Start = Writer.GetNumBits();
	if (NumCachedBits > 0)
	{
		Writer.SerializeBits(CachedBits.GetData(), NumCachedBits);
		// The writer's package map must be a UPackageMapClient, as the cast does not check it.
		static_cast<UPackageMapClient*>(Writer.PackageMap)->AddReferenced(CachedGuids);
	}
	for (int32 Index = 0; Index < Changes.Num(); ++Index)
	{
		// These follow all shared items, so the handles in the result need not ascend.
		if (!Layout->GetItems()[Index].bIsShared && IsWanted(Index))
		{
			WriteItem(Writer, Writer.PackageMap, Index);
		}
	}
	return Writer.GetNumBits() > Start;
}
