/*
 * Finds non-finite numbers in a world in two passes that share one list of paths. The first asks
 * each actor for its transform and velocity; the second walks the reflected properties of the
 * objects inside the world, descending into structs and arrays. A world without such numbers gives
 * an empty string.
 */
#include "Numbers.h"

#include "EngineUtils.h"
#include "GameFramework/Actor.h"
#include "UObject/UObjectHash.h"
#include "UObject/UnrealType.h"

namespace
{
	// Object references are not followed, so objects that point at each other cause no endless
	// recursion. A nested hit reads like Pump_2.Levels[3].Rate.
	void AddInfinite(const FProperty* Property, const void* Value, const FString& Path, TArray<FString>& OutPaths)
	{
		if (const FNumericProperty* const Number = CastField<FNumericProperty>(Property))
		{
			if (Number->IsFloatingPoint() && !FMath::IsFinite(Number->GetFloatingPointPropertyValue(Value)))
			{
				OutPaths.Add(Path);
			}
		}
		else if (const FStructProperty* const Struct = CastField<FStructProperty>(Property))
		{
			for (const FProperty* const Member : TFieldRange<FProperty>(Struct->Struct))
			{
				AddInfinite(Member, Member->ContainerPtrToValuePtr<void>(Value), Path + TEXT(".") + Member->GetName(), OutPaths);
			}
		}
		else if (const FArrayProperty* const Array = CastField<FArrayProperty>(Property))
		{
			const FScriptArrayHelper Elements(Array, Value);
			for (int32 Index = 0; Index < Elements.Num(); ++Index)
			{
				AddInfinite(Array->Inner, Elements.GetRawPtr(Index), FString::Printf(TEXT("%s[%d]"), *Path, Index), OutPaths);
			}
		}
	}

	void AddInfiniteOf(const UObject* Object, TArray<FString>& OutPaths)
	{
		for (const FProperty* const Property : TFieldRange<FProperty>(Object->GetClass()))
		{
			AddInfinite(Property, Property->ContainerPtrToValuePtr<void>(Object), Object->GetName() + TEXT(".") + Property->GetName(), OutPaths);
		}
	}
}

FString FindInfiniteNumbers(UWorld* World)
{
	constexpr int32 MostShown = 20;
	TArray<FString> Paths;
	for (const AActor* const Actor : TActorRange<AActor>(World))
	{
		// The world transform of a component is not a reflected property, so the second pass would
		// miss it.
		if (Actor->GetActorTransform().ContainsNaN() || Actor->GetVelocity().ContainsNaN())
		{
			Paths.Add(Actor->GetName() + TEXT(" has no place or speed"));
		}
	}
	ForEachObjectWithOuter(World, [&Paths](const UObject* Object) { AddInfiniteOf(Object, Paths); });
	// The minimum keeps SetNum from growing the list: 3 paths would otherwise gain 17 empty ones,
	// and no result would ever be empty.
	Paths.SetNum(FMath::Min(Paths.Num(), MostShown));
	return FString::Join(Paths, TEXT("\n"));
}
