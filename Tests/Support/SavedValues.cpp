/*
 * Flattens the saved properties of objects into a map from path to text, so that a test can
 * compare two states and print what differs. AddMembers hands each member to AddValue, which goes
 * back to AddMembers for structs and to itself for the elements of arrays and maps, and writes an
 * entry at each leaf. On top of that, GetValuesThatALoadKeeps drops the exceptions and adds a
 * rounded place, and GetValuesOfActors joins the maps of many actors.
 */
#include "SavedValues.h"

#include "Buildables/KRBuildable.h"
#include "EngineUtils.h"
#include "Misc/Crc.h"
#include "UObject/UObjectHash.h"
#include "UObject/UnrealType.h"

namespace
{
	/** Parts of the paths of saved values that a load may change. */
	const FException ValuesThatALoadChanges[] = {
		{ TEXT("mTimeSinceStartStopProducing"), TEXT("BeginPlay resets it, so that the minimum stopped time never holds back the first start.") },
		{ TEXT("mIsSimulated"), TEXT("A loaded vehicle is simulated until the subsystem finds a player near it.") },
		{ TEXT("SlidingShoe.mHiddenConnections"), TEXT("Locomotives join their new third rail in the first frame.") },
	};

	void AddMembers(const UStruct* Type, const void* Container, const FString& Prefix, bool bOnlySaved, FSavedValues& OutValues);

	// A byte that holds an enum does not count, so an array of those is listed element by element
	// and not as a checksum.
	bool IsPlainByte(const FProperty* Property)
	{
		const FByteProperty* const Byte = CastField<FByteProperty>(Property);
		return Byte && !Byte->Enum;
	}

	// An empty array or map adds no entry, so DescribeDifferences reports the elements of a filled
	// one as absent on the empty side.
	void AddValue(const FProperty* Property, const void* Value, const FString& Path, FSavedValues& OutValues)
	{
		if (const FStructProperty* const Struct = CastField<FStructProperty>(Property); Struct && Struct->Struct->PropertyLink)
		{
			// A struct that marks none of its members, such as a vector, is saved whole.
			bool bMarksMembers = false;
			for (const FProperty* Member : TFieldRange<FProperty>(Struct->Struct))
			{
				bMarksMembers |= Member->HasAnyPropertyFlags(CPF_SaveGame);
			}
			AddMembers(Struct->Struct, Value, Path + TEXT("."), bMarksMembers, OutValues);
		}
		else if (const FArrayProperty* const Array = CastField<FArrayProperty>(Property))
		{
			const FScriptArrayHelper Elements(Array, Value);
			if (IsPlainByte(Array->Inner) && Elements.Num() > 0)
			{
				// The fog on the map has a million bytes.
				OutValues.Add(
					Path, FString::Printf(TEXT("%d bytes with the checksum %u"), Elements.Num(), FCrc::MemCrc32(Elements.GetRawPtr(0), Elements.Num())));
				return;
			}
			for (int32 Index = 0; Index < Elements.Num(); ++Index)
			{
				AddValue(Array->Inner, Elements.GetRawPtr(Index), FString::Printf(TEXT("%s[%d]"), *Path, Index), OutValues);
			}
		}
		else if (const FMapProperty* const Map = CastField<FMapProperty>(Property))
		{
			const FScriptMapHelper Pairs(Map, Value);
			// The slots of a map can have holes, which the loop must skip. The path holds the key
			// and not the slot, so the order of insertion does not matter.
			for (int32 Index = 0; Index < Pairs.GetMaxIndex(); ++Index)
			{
				if (Pairs.IsValidIndex(Index))
				{
					FString Key;
					Map->KeyProp->ExportTextItem_Direct(Key, Pairs.GetKeyPtr(Index), nullptr, nullptr, PPF_None);
					AddValue(Map->ValueProp, Pairs.GetValuePtr(Index), FString::Printf(TEXT("%s[%s]"), *Path, *Key), OutValues);
				}
			}
		}
		else if (const FNumericProperty* const Number = CastField<FNumericProperty>(Property); Number && Number->IsFloatingPoint())
		{
			// A save holds vectors in single precision, and rounding makes tiny numbers of what should be 0.
			const double Exact = Number->GetFloatingPointPropertyValue(Value);
			// Nine digits tell any two floats apart. A double becomes a float first, so 0.1 gives
			// 0.100000001 in either precision, and 1e-9 gives 0.
			OutValues.Add(Path, FString::Printf(TEXT("%.9g"), FMath::IsNearlyZero(Exact) ? 0.f : float(Exact)));
		}
		else
		{
			Property->ExportTextItem_Direct(OutValues.Add(Path), Value, nullptr, nullptr, PPF_None);
		}
	}

	void AddMembers(const UStruct* Type, const void* Container, const FString& Prefix, bool bOnlySaved, FSavedValues& OutValues)
	{
		for (const FProperty* Member : TFieldRange<FProperty>(Type))
		{
			// A fixed array is one property with ArrayDim elements, which get the suffixes [0],
			// [1] and so on.
			for (int32 Index = 0; Index < Member->ArrayDim && (!bOnlySaved || Member->HasAnyPropertyFlags(CPF_SaveGame)); ++Index)
			{
				const FString Suffix = Member->ArrayDim > 1 ? FString::Printf(TEXT("[%d]"), Index) : FString();
				AddValue(Member, Member->ContainerPtrToValuePtr<void>(Container, Index), Prefix + Member->GetName() + Suffix, OutValues);
			}
		}
	}
}

FSavedValues GetSavedValues(const UObject* Object)
{
	FSavedValues Values;
	AddMembers(Object->GetClass(), Object, FString(), true, Values);
	ForEachObjectWithOuter(Object,
		[&](UObject* Subobject)
		{
			// The interface is checked first, because Execute_ShouldSave asserts on an object that
			// lacks it.
			if (IsValid(Subobject) && Subobject->GetClass()->ImplementsInterface(UKRSaveInterface::StaticClass())
				&& IKRSaveInterface::Execute_ShouldSave(Subobject))
			{
				AddMembers(Subobject->GetClass(), Subobject, Subobject->GetPathName(Object) + TEXT("."), true, Values);
			}
		});
	return Values;
}

FSavedValues GetValuesThatALoadKeeps(const AActor* Actor)
{
	FSavedValues Values = GetSavedValues(Actor).FilterByPredicate([](const auto& Value) { return !IsExcepted(Value.Key, ValuesThatALoadChanges); });
	// A save holds the transform in single precision.
	const auto Round = [](const FVector& Vector)
	{
		return FString::Printf(
			TEXT("%d %d %d"), FMath::RoundToInt32(float(Vector.X)), FMath::RoundToInt32(float(Vector.Y)), FMath::RoundToInt32(float(Vector.Z)));
	};
	Values.Add(TEXT("Location"), Round(Actor->GetActorLocation()));
	// The parts of a unit vector would round to -1, 0 or 1 without the factor. A yaw of 90 degrees
	// gives 0 100 0, and a pure roll does not show.
	Values.Add(TEXT("Direction"), Round(Actor->GetActorForwardVector() * 100.0));
	return Values;
}

FString DescribeDifferences(const FSavedValues& Expected, const FSavedValues& Actual)
{
	// Only the paths of this union are used, so that values which exist on one side alone are
	// compared too.
	FSavedValues Both = Expected;
	Both.Append(Actual);
	FString Lines;
	for (const auto& [Path, Value] : Both)
	{
		const FString Was = Expected.Contains(Path) ? Expected[Path] : FString(TEXT("absent"));
		const FString Is = Actual.Contains(Path) ? Actual[Path] : FString(TEXT("absent"));
		// The == of FString ignores case and would miss a change of case alone.
		if (!Was.Equals(Is, ESearchCase::CaseSensitive))
		{
			Lines += FString::Printf(TEXT("%s was %s and is %s\n"), *Path, *Was, *Is);
		}
	}
	return Lines;
}

FSavedValues GetValuesOfActors(UWorld* World, UClass* Class)
{
	FSavedValues All;
	for (TActorIterator<AActor> It(World, Class); It; ++It)
	{
		const bool bIsSaved = It->GetClass()->ImplementsInterface(UKRSaveInterface::StaticClass()) && IKRSaveInterface::Execute_ShouldSave(*It);
		for (const auto& [Path, Value] : bIsSaved ? GetValuesThatALoadKeeps(*It) : FSavedValues())
		{
			// The name keeps equal paths of different actors apart. A comparison across a load
			// thus needs actors that keep their names.
			All.Add(It->GetName() + TEXT(".") + Path, Value);
		}
	}
	return All;
}

FSavedValues GetValuesOfBuildings(UWorld* World) { return GetValuesOfActors(World, AKRBuildable::StaticClass()); }
