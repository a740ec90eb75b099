/*
 * Fills a block of parameters with random values by walking its reflected properties. FillMembers
 * hands each member to Fill, which picks a routine by the kind of the property and calls itself
 * for what lies within structs, arrays and maps. The Draw functions choose the values, with all
 * chances taken from one random stream. Depth keeps nested containers small, and NamedObjects
 * collects the objects that were drawn.
 */
#include "HostileArguments.h"

#include "Containers/StringConv.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "UObject/UObjectHash.h"
#include "UObject/UnrealType.h"

#include <gtest/gtest.h>
#include <limits>

void FHostileArguments::FillMembers(const UStruct* Type, void* Container)
{
	for (const FProperty* Member : TFieldRange<FProperty>(Type))
	{
		for (int32 Index = 0; Index < Member->ArrayDim; ++Index)
		{
			Fill(Member, Member->ContainerPtrToValuePtr<void>(Container, Index));
		}
	}
}

namespace
{
	/** A value of a property that belongs to no container. */
	struct FScratchValue
	{
		// The setters assign to a value that exists already, so raw memory is not enough: a string
		// or an array must be constructed first.
		explicit FScratchValue(const FProperty* InProperty)
			: Property(InProperty)
			, Data(FMemory::Malloc(InProperty->GetSize(), InProperty->GetMinAlignment()))
		{
			Property->InitializeValue(Data);
		}
		~FScratchValue()
		{
			Property->DestroyValue(Data);
			FMemory::Free(Data);
		}

		const FProperty* Property;
		void* Data;
	};
}

// Overwrites a value that has been constructed. The test for a class property must stay before the
// one for an object property, from which it derives, or the meta class would be ignored.
void FHostileArguments::Fill(const FProperty* Property, void* Value)
{
	if (const auto* const Number = CastField<FNumericProperty>(Property))
	{
		FillNumber(Number, Value);
	}
	else if (const auto* const Enum = CastField<FEnumProperty>(Property))
	{
		FillNumber(Enum->GetUnderlyingProperty(), Value);
	}
	else if (const auto* const Bool = CastField<FBoolProperty>(Property))
	{
		Bool->SetPropertyValue(Value, OneIn(2));
	}
	else if (Property->IsA<FStrProperty>())
	{
		// Within a container a text has at most 100 characters, since an array can have 2000
		// elements: that makes 200,000 characters rather than 100 million.
		FStrProperty::SetPropertyValue(Value, DrawText(Depth == 0 ? 50'000 : 100));
	}
	else if (Property->IsA<FTextProperty>())
	{
		FTextProperty::SetPropertyValue(Value, FText::FromString(DrawText(Depth == 0 ? 50'000 : 100)));
	}
	else if (Property->IsA<FNameProperty>())
	{
		FNameProperty::SetPropertyValue(Value, FName(*DrawText(1000)));
	}
	else if (const auto* const Class = CastField<FClassProperty>(Property))
	{
		Class->SetObjectPropertyValue(Value, DrawClass(Class->MetaClass));
	}
	else if (const auto* const Object = CastField<FObjectPropertyBase>(Property))
	{
		Object->SetObjectPropertyValue(Value, DrawObject(Object->PropertyClass));
	}
	else if (const auto* const Interface = CastField<FInterfaceProperty>(Property))
	{
		Interface->SetObject(Value, DrawObject(AActor::StaticClass()));
	}
	else if (const auto* const Struct = CastField<FStructProperty>(Property))
	{
		FillMembers(Struct->Struct, Value);
	}
	else if (const auto* const Array = CastField<FArrayProperty>(Property))
	{
		FScriptArrayHelper Elements(Array, Value);
		Elements.Resize(DrawLength());
		// The length was drawn at the outer depth, so only an outermost container can get 2000
		// elements.
		const TGuardValue<int32> Nested(Depth, Depth + 1);
		for (int32 Index = 0; Index < Elements.Num(); ++Index)
		{
			Fill(Array->Inner, Elements.GetRawPtr(Index));
		}
	}
	else if (const auto* const Map = CastField<FMapProperty>(Property))
	{
		FScriptMapHelper Pairs(Map, Value);
		const TGuardValue<int32> Nested(Depth, Depth + 1);
		for (int32 NumLeft = DrawLength(); NumLeft > 0; --NumLeft)
		{
			// Equal keys replace each other, so a map can end up shorter than the length drawn:
			// three pairs with bool keys leave two at most.
			const FScratchValue Key(Map->KeyProp), Entry(Map->ValueProp);
			Fill(Map->KeyProp, Key.Data);
			Fill(Map->ValueProp, Entry.Data);
			Pairs.AddPair(Key.Data, Entry.Data);
		}
	}
	else
	{
		ADD_FAILURE() << "The sweep has no hostile values for " << TCHAR_TO_UTF8(*Property->GetCPPType());
	}
}

void FHostileArguments::FillNumber(const FNumericProperty* Property, void* Value)
{
	using FLimits = std::numeric_limits<double>;
	const bool bPlausible = OneIn(2);
	if (Property->IsFloatingPoint())
	{
		const double Largest = Property->ElementSize == sizeof(float) ? std::numeric_limits<float>::max() : FLimits::max();
		const TArray<double> Extremes = { FLimits::quiet_NaN(), FLimits::infinity(), -FLimits::infinity(), Largest, -Largest, 1e-40, -1.0, 0.0 };
		Property->SetFloatingPointPropertyValue(Value, bPlausible ? DrawFrom<double>({ 0.5, 1.0, 2.0 }) : DrawFrom(Extremes));
	}
	else
	{
		// Cut to the width of the property, these are the limits of the signed and of the unsigned type.
		const uint64 SignBit = uint64(1) << (8 * Property->ElementSize - 1);
		// For one byte, SignBit is 128, which a signed type reads as -128. The others are then
		// 127, 255 or -1, and 100, which is above the plausible 0 to 3.
		Property->SetIntPropertyValue(Value, bPlausible ? uint64(Random.RandHelper(4)) : DrawFrom<uint64>({ SignBit, SignBit - 1, ~uint64(0), 100 }));
	}
}

int32 FHostileArguments::DrawLength() { return Depth == 0 && OneIn(8) ? 2000 : Random.RandHelper(4); }

FString FHostileArguments::DrawText(int32 MaxLength)
{
	return DrawFrom<FString>({ FString(), TEXT("Ada"), TEXT("%s%n{0}\"\\\n\u202e"), TEXT("../../Outside"), FString::ChrN(MaxLength, TEXT('W')) });
}

// Sorts the loaded objects of a class once and keeps the result, so objects that are made later
// are not drawn. The reference holds until another class is added, as the map may then move its
// entries.
const FHostileArguments::FCandidates& FHostileArguments::GetCandidates(UClass* Class)
{
	if (const FCandidates* const Known = Candidates.Find(Class))
	{
		return *Known;
	}
	TArray<UObject*> Objects;
	GetObjectsOfClass(Class, Objects, true, RF_NoFlags);
	FCandidates& Found = Candidates.Add(Class);
	for (UObject* const Object : Objects)
	{
		if (Object->IsTemplate())
		{
			Found.Templates.Add(Object);
		}
		else if (IsValid(Object) && Object->IsIn(ClientWorld))
		{
			const AActor* const Actor = Object->IsA<AActor>() ? CastChecked<AActor>(Object) : Object->GetTypedOuter<AActor>();
			(Actor && Actor->GetNetConnection() ? Found.Own : Found.Foreign).Add(Object);
		}
	}
	return Found;
}

UObject* FHostileArguments::DrawClass(UClass* Base)
{
	const UObject* const Template = OneIn(4) ? nullptr : DrawFrom(GetCandidates(Base).Templates);
	return Template ? Template->GetClass() : DrawFrom<UClass*>({ nullptr, Base, UWorld::StaticClass() });
}

// If the client has objects of its own, one of them is named in about 47 of 100 draws (7/8 * 4/5 *
// 2/3), a foreign one in 23, a template in 17.5 and null in 12.5. An empty list also gives null.
UObject* FHostileArguments::DrawObject(UClass* Class)
{
	const FCandidates& Objects = GetCandidates(Class);
	const TArray<UObject*>& InPlay = Objects.Own.IsEmpty() || OneIn(3) ? Objects.Foreign : Objects.Own;
	UObject* const Object = OneIn(8) ? nullptr : DrawFrom(OneIn(5) ? Objects.Templates : InPlay);
	if (Object)
	{
		NamedObjects.Add(Object);
	}
	return Object;
}
