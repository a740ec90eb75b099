#include "CompositeFixture.h"
#include "Hologram/KRBeamHologram.h"
#include "Hologram/KRRailroadBridgeHologram.h"
#include "Hologram/KRRailroadTrackHologram.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Serialization/ObjectAndNameAsStringProxyArchive.h"
#include "UObject/UObjectHash.h"

namespace
{
	/** Returns a class and all native classes that derive from it. */
	TArray<UClass*> FindNativeFamily(UClass* Base)
	{
		TArray<UClass*> Classes = { Base };
		GetDerivedClasses(Base, Classes);
		Classes.RemoveAll([](const UClass* Class) { return !Class->HasAnyClassFlags(CLASS_Native); });
		return Classes;
	}

	/** The server works these out anew and ignores what was sent. The area HologramRailroad covers them. */
	bool IsFoundByTheServer(const UClass* Class, const FProperty& Property)
	{
		const FName Name = Property.GetFName();
		return Class->IsChildOf<AKRRailroadTrackHologram>() ? Name == TEXT("mSnappedAdditionalConnectionComponents") || Name == TEXT("mConstructionRotation")
															: Class->IsChildOf<AKRRailroadBridgeHologram>() && Name == TEXT("mSplineData");
	}

	/** Calls a function for each element of each marked property of a class, but for those that the server ignores. */
	void ForEachMarkedElement(const UClass* Class, TFunctionRef<void(const FProperty&, int32)> Function)
	{
		for (const FProperty* Property : TFieldRange<FProperty>(Class))
		{
			if (IsFoundByTheServer(Class, *Property))
			{
				continue;
			}
			for (int32 Index = 0; Index < Property->ArrayDim && Property->HasAnyPropertyFlags(CPF_CustomSerialization); ++Index)
			{
				SCOPED_TRACE(TCHAR_TO_UTF8(*FString::Printf(TEXT("%s::%s[%d]"), *Class->GetName(), *Property->GetName(), Index)));
				Function(*Property, Index);
			}
		}
	}

	/** Without content, these are limited to 0. The area HologramArchitecture sends them. */
	bool IsCountOfArchitectureCopies(const FProperty& Property)
	{
		const FName Name = Property.GetFName();
		return Name == TEXT("mDesiredZoop") || Name == TEXT("mTargetSegmentHeight") || Name == TEXT("mCurrentZoop");
	}

	void SerializeHologram(AKRHologram* Hologram, FArchive& Inner)
	{
		FKRHologramConstructionArchive Archive(Hologram, Inner);
		Hologram->SerializeConstructMessage(Archive, {});
	}

	/** Copies in the form that goes to the server. */
	void CopyAsBits(AKRHologram* From, AKRHologram* To)
	{
		UPackageMap* const Map = NewObject<UListPackageMap>();
		FNetBitWriter Writer(Map, 1024);
		SerializeHologram(From, Writer);
		FNetBitReader Reader(Map, Writer.GetData(), Writer.GetNumBits());
		SerializeHologram(To, Reader);
		EXPECT_TRUE(!Reader.IsError() && Reader.AtEnd());
	}

	/** Copies in the form that makes a pending copy. */
	void CopyAsStrings(AKRHologram* From, AKRHologram* To)
	{
		TArray<uint8> Bytes;
		FMemoryWriter Writer(Bytes);
		FObjectAndNameAsStringProxyArchive Saving(Writer, false);
		SerializeHologram(From, Saving);
		FMemoryReader Reader(Bytes);
		FObjectAndNameAsStringProxyArchive Loading(Reader, false);
		SerializeHologram(To, Loading);
		EXPECT_TRUE(!Reader.IsError() && Reader.AtEnd());
	}

	class MarkedProperties : public FBuildingFixture
	{
	public:
		/** The objects of this test never begin play, so any class will do without content, even an abstract one. */
		UObject* MakeObject(UClass* Class)
		{
			const TGuardValue<EClassFlags> Concrete(Class->ClassFlags, EClassFlags(Class->ClassFlags & ~CLASS_Abstract));
			return Class->IsChildOf<AActor>() ? World->SpawnActorDeferred<AActor>(Class, FTransform::Identity)
											  : NewObject<UObject>(MakeObject(AActor::StaticClass()), Class);
		}

		AKRHologram* MakeHologram(UClass* Class)
		{
			AKRHologram* const Hologram = CastChecked<AKRHologram>(MakeObject(Class));
			if (Hologram->IsA<AKRBeamHologram>())
			{
				// A beam learns the limits of its length when it begins play.
				Hologram->SetBuildClass(LoadContentClass(TEXT("Buildables/Build_Beam")));
				Hologram->FinishSpawning(FTransform::Identity);
			}
			return Hologram;
		}

		/** Changes everything in a value, and gives each reference an object of its own. Returns false for a structure that has nothing to change. */
		bool Change(const FProperty& Property, void* Value)
		{
			if (const FStructProperty* Struct = CastField<FStructProperty>(&Property))
			{
				if (Struct->Struct->GetFName() == TEXT("Transform"))
				{
					// A lift keeps only the yaw and the height of its top.
					static_cast<FTransform*>(Value)->AddToTranslation(FVector::UpVector * 0.25);
					return true;
				}
				bool bChanged = false;
				for (const FProperty* Member : TFieldRange<FProperty>(Struct->Struct))
				{
					for (int32 Index = 0; Index < Member->ArrayDim; ++Index)
					{
						bChanged |= Change(*Member, Member->ContainerPtrToValuePtr<void>(Value, Index));
					}
				}
				return bChanged;
			}
			if (const FArrayProperty* ArrayProperty = CastField<FArrayProperty>(&Property))
			{
				FScriptArrayHelper Array(ArrayProperty, Value);
				while (Array.Num() < 2)
				{
					Array.AddValue();
				}
				for (int32 Index = 0; Index < Array.Num(); ++Index)
				{
					Change(*ArrayProperty->Inner, Array.GetRawPtr(Index));
				}
				return true;
			}
			ChangeSingle(Property, Value);
			return true;
		}

		/** Numbers change only a little, so that they stay within the limits of their class. */
		void ChangeSingle(const FProperty& Property, void* Value)
		{
			if (const FNumericProperty* Number = CastField<FNumericProperty>(&Property))
			{
				Number->IsInteger() ? Number->SetIntPropertyValue(Value, Number->GetSignedIntPropertyValue(Value) + 1)
									: Number->SetFloatingPointPropertyValue(Value, Number->GetFloatingPointPropertyValue(Value) + 0.25);
			}
			else if (const FEnumProperty* Enum = CastField<FEnumProperty>(&Property))
			{
				ChangeSingle(*Enum->GetUnderlyingProperty(), Value);
			}
			else if (const FBoolProperty* Flag = CastField<FBoolProperty>(&Property))
			{
				Flag->SetPropertyValue(Value, !Flag->GetPropertyValue(Value));
			}
			else if (const FClassProperty* Class = CastField<FClassProperty>(&Property))
			{
				Class->SetObjectPropertyValue(Value, Class->MetaClass);
			}
			else if (const FObjectPropertyBase* Reference = CastField<FObjectPropertyBase>(&Property))
			{
				Reference->SetObjectPropertyValue(Value, MakeObject(Reference->PropertyClass));
			}
			else if (const FInterfaceProperty* Interface = CastField<FInterfaceProperty>(&Property))
			{
				const auto Implements = [Interface](const UClass* Actor) { return Actor->ImplementsInterface(Interface->InterfaceClass); };
				UObject* const Object = MakeObject(*FindNativeFamily(AActor::StaticClass()).FindByPredicate(Implements));
				*static_cast<FScriptInterface*>(Value) = FScriptInterface(Object, Object->GetNativeInterfaceAddress(Interface->InterfaceClass));
			}
			else
			{
				ADD_FAILURE() << "This test cannot change a property of this kind yet.";
			}
		}

		FTestWorld& World = Open();
	};
}

TEST_F(MarkedProperties, EveryOneOfEveryClassSurvivesWriteAndRead)
{
	const TArray<UClass*> Classes = FindNativeFamily(AKRHologram::StaticClass());
	ASSERT_GT(Classes.Num(), 10);
	for (const auto Copy : { &CopyAsBits, &CopyAsStrings })
	{
		for (UClass* Class : Classes)
		{
			AKRHologram* const Sent = MakeHologram(Class);
			AKRHologram* const Read = MakeHologram(Class);
			ForEachMarkedElement(Class,
				[&](const FProperty& Property, int32 Index)
				{
					if (IsCountOfArchitectureCopies(Property))
					{
						return;
					}
					const bool bChanged = Change(Property, Property.ContainerPtrToValuePtr<void>(Sent, Index));
					EXPECT_NE(Property.Identical_InContainer(Sent, Read, Index), bChanged) << "A value that the reader has already would prove nothing.";
				});

			Copy(Sent, Read);
			ForEachMarkedElement(Class, [&](const FProperty& Property, int32 Index) { EXPECT_TRUE(Property.Identical_InContainer(Sent, Read, Index)); });
		}
	}
}
