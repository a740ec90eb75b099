/*
 * Works out which items, buildings, recipes and schematics come within reach in each game phase,
 * and records as faults what is wanted but cannot be had. Construction reads the world and the
 * loaded content into a starting stock of items, a list of processes and the schematics on offer.
 * Play then takes the unlocks of messages and goes through the phases in order. Within a phase,
 * running processes and buying schematics feed each other through the shared sets until neither
 * adds anything. Nothing is taken out of these sets again, so the yield of one phase counts in the
 * later ones.
 */
#include "GameCourse.h"

#include "Buildables/KRBuildableFactorySimpleProducer.h"
#include "Buildables/KRBuildableGeneratorNuclear.h"
#include "Buildables/KRBuildableResearchStation.h"
#include "Buildables/KRBuildableResourceExtractorBase.h"
#include "Buildables/KRBuildableResourceSink.h"
#include "Buildables/KRBuildableResourceSinkShop.h"
#include "Buildables/KRBuildableTradingPost.h"
#include "ContentClass.h"
#include "CreativeTools.h"
#include "EngineUtils.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRGasMask.h"
#include "Inventory/KRItemPickup.h"
#include "Inventory/KRWorkBench.h"
#include "Narrative/KRMessage.h"
#include "Player/KRPlayerSettings.h"
#include "Progression/KRGamePhase.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRResearchTree.h"
#include "Progression/KRResourceSinkSettings.h"
#include "Progression/KRSchematic.h"
#include "Progression/KRUnlockPickup.h"
#include "Progression/KRUnlockTypes.h"
#include "Resources/KRBuildDescriptor.h"
#include "Resources/KREquipmentDescriptor.h"
#include "Resources/KRExtractableResourceInterface.h"
#include "Resources/KRItemDescriptorNuclearFuel.h"
#include "Resources/KRResourceDescriptor.h"
#include "UObject/UObjectIterator.h"
#include "ValueOf.h"
#include "World/KRDropPodSettings.h"
#include "World/KRFoliageResourceUserData.h"
#include "World/KRRadiationSettings.h"

namespace
{
	/** The properties that name what players get without a recipe: from what lies, grows and lives in the world, from wrecks, and at the start. */
	const TCHAR* const GivingProperties[] = { TEXT("mPickupItems"), TEXT("mYield"), TEXT("mUnlockRewardClass"), TEXT("mAttachedItemLootTable"),
		TEXT("mStartingItems"), TEXT("mDebrisPackageTiers") };

	// Descends by the kind of the property until it meets object references. Value must point at
	// the value of this property itself, not at the object or struct that holds it, so each step
	// down works out a new address.
	void VisitObjects(const FProperty& Property, const void* Value, TFunctionRef<void(UObject*)> Visit)
	{
		if (const FObjectPropertyBase* const Reference = CastField<FObjectPropertyBase>(&Property))
		{
			UObject* Object = Reference->GetObjectPropertyValue(Value);
			// A soft reference to something that is not in memory resolves to null, so it is
			// loaded here. Otherwise the result would depend on what happened to be loaded before.
			if (!Object && Property.IsA<FSoftObjectProperty>())
			{
				Object = static_cast<const FSoftObjectPtr*>(Value)->LoadSynchronous();
			}
			if (Object)
			{
				Visit(Object);
			}
		}
		else if (const FStructProperty* const Struct = CastField<FStructProperty>(&Property))
		{
			for (const FProperty* const Member : TFieldRange<FProperty>(Struct->Struct))
			{
				VisitObjects(*Member, Member->ContainerPtrToValuePtr<void>(Value), Visit);
			}
		}
		else if (const FArrayProperty* const Array = CastField<FArrayProperty>(&Property))
		{
			const FScriptArrayHelper Elements(Array, Value);
			for (int32 Index = 0; Index < Elements.Num(); ++Index)
			{
				VisitObjects(*Array->Inner, Elements.GetRawPtr(Index), Visit);
			}
		}
		else if (const FMapProperty* const Map = CastField<FMapProperty>(&Property))
		{
			const FScriptMapHelper Pairs(Map, Value);
			// The slots of a map can have gaps where pairs were removed, so the loop runs to the
			// highest slot and not to the number of pairs. With three pairs of which the second
			// was removed, it tries slots 0, 1 and 2 and skips 1.
			for (int32 Index = 0; Index < Pairs.GetMaxIndex(); ++Index)
			{
				if (Pairs.IsValidIndex(Index))
				{
					VisitObjects(*Map->KeyProp, Pairs.GetKeyPtr(Index), Visit);
					VisitObjects(*Map->ValueProp, Pairs.GetValuePtr(Index), Visit);
				}
			}
		}
	}

	TArray<UObject*> GetNamedObjects(const UObject* Object, FName PropertyName)
	{
		TArray<UObject*> Named;
		if (const FProperty* const Property = Object->GetClass()->FindPropertyByName(PropertyName))
		{
			// AddUnique keeps the first mention, so an object that two elements of an array name
			// is returned once.
			VisitObjects(*Property, Property->ContainerPtrToValuePtr<void>(Object), [&Named](UObject* Found) { Named.AddUnique(Found); });
		}
		return Named;
	}

	// Drops the amounts, because a process or a price only asks whether an item can be had at all.
	TArray<UClass*> GetItems(const TArray<FItemAmount>& Amounts)
	{
		TArray<UClass*> Items;
		for (const FItemAmount& Each : Amounts)
		{
			Items.Add(Each.ItemClass);
		}
		return Items;
	}
}

TArray<UClass*> GetNamedClasses(const UObject* Object, FName PropertyName)
{
	TArray<UClass*> Classes;
	for (UObject* const Each : GetNamedObjects(Object, PropertyName))
	{
		// A class reference is an object reference whose object is a UClass, so this cast keeps
		// the classes and leaves out plain instances.
		if (UClass* const Class = Cast<UClass>(Each))
		{
			Classes.Add(Class);
		}
	}
	return Classes;
}

TArray<UKRUnlock*> GetOwnUnlocks(const UObject* Owner)
{
	TArray<UKRUnlock*> Unlocks;
	// The range includes the properties of base classes. Duplicates are removed within one
	// property only, so an unlock that two properties name is listed twice.
	for (const FProperty* const Property : TFieldRange<FProperty>(Owner->GetClass()))
	{
		for (UObject* const Each : GetNamedObjects(Owner, Property->GetFName()))
		{
			if (UKRUnlock* const Unlock = Cast<UKRUnlock>(Each))
			{
				Unlocks.Add(Unlock);
			}
		}
	}
	return Unlocks;
}

FGameCourse::FGameCourse(UWorld* World)
{
	AddWorldItems(World);
	AddProcesses(World);
	PlacedSchematics.Add(GetDefault<UCreativeTools>()->mSchematic);
	for (UClass* const Tree : GetContentClasses(UKRResearchTree::StaticClass()))
	{
		for (UKRResearchTreeNode* const Node : UKRResearchTree::GetNodes(Tree))
		{
			// Only the key is asked for later, in IsOffered, so it does not matter that a
			// schematic in two trees keeps just the second one.
			TreeOfResearch.Add(Node->GetNodeSchematic(), Tree);
		}
	}
}

void FGameCourse::AddWorldItems(UWorld* World)
{
	// Gathers all objects that may give something and reads the giving properties from each
	// afterwards. An object without such a property yields an empty list, so every name can be
	// tried on every giver.
	TArray<const UObject*> Givers = { GetDefault<UKRPlayerSettings>(), GetDefault<UKRDropPodSettings>() };
	for (TActorIterator<AActor> It(World); It; ++It)
	{
		Givers.Add(*It);
		for (UClass* const Creature : GetNamedClasses(*It, TEXT("mCreatureClass")))
		{
			// What a creature drops is not in the world yet, so the class defaults of the creature
			// and of its pickup are read instead of placed actors.
			for (UClass* const Pickup : GetNamedClasses(Creature->GetDefaultObject(), TEXT("mItemToDrop")))
			{
				Givers.Add(Pickup->GetDefaultObject());
			}
		}
		if (It->IsA<AKRUnlockPickup>())
		{
			PlacedSchematics.Append(GetNamedClasses(*It, TEXT("mSchematic")));
		}
	}
	// This goes over the loaded objects and not over the actors of the world, so it finds only
	// what is in memory by now.
	for (const UKRFoliageResourceUserData* const Plant : TObjectRange<UKRFoliageResourceUserData>())
	{
		Givers.Add(Plant);
	}
	for (const UObject* const Giver : Givers)
	{
		for (const TCHAR* const Property : GivingProperties)
		{
			Items.Append(GetNamedClasses(Giver, Property));
		}
	}
}

void FGameCourse::AddProcesses(UWorld* World)
{
	// Groups the extractors by resource, so that many nodes share one process. Three solid nodes
	// of one resource that two extractors suit give three processes by hand, and a single one with
	// two producers.
	TMap<UClass*, TArray<UClass*>> ExtractorsOfResource;
	const TArray<UClass*> Extractors = GetContentClasses(AKRBuildableResourceExtractorBase::StaticClass());
	for (TActorIterator<AActor> It(World); It; ++It)
	{
		const IKRExtractableResourceInterface* const Node = Cast<IKRExtractableResourceInterface>(*It);
		UClass* const Resource = Node ? Node->GetResourceClass().Get() : nullptr;
		if (Resource && UKRItemDescriptor::GetForm(Resource) == EResourceForm::RF_SOLID)
		{
			Processes.Add({ *It, {}, { Resource }, {} }); // Players mine it by hand.
		}
		for (UClass* const Extractor : Resource ? Extractors : TArray<UClass*>())
		{
			// No extractor has been built, so the default object answers for its class.
			if (Extractor->GetDefaultObject<AKRBuildableResourceExtractorBase>()->IsAllowedOnResource(*It))
			{
				ExtractorsOfResource.FindOrAdd(Resource).AddUnique(Extractor);
			}
		}
	}
	for (const auto& [Resource, Suitable] : ExtractorsOfResource)
	{
		// The source is a class here but no recipe, so RunProcesses does not wait for an unlock.
		// One of the suitable extractors is enough.
		Processes.Add({ Resource, {}, { Resource }, Suitable });
	}
	for (UClass* const Fuel : GetContentClasses(UKRItemDescriptorNuclearFuel::StaticClass()))
	{
		Processes.Add(
			{ Fuel, { Fuel }, { UKRItemDescriptorNuclearFuel::GetSpentFuelClass(Fuel) }, GetContentClasses(AKRBuildableGeneratorNuclear::StaticClass()) });
	}
	for (UClass* const Pit : GetContentClasses(AKRBuildableFactorySimpleProducer::StaticClass()))
	{
		// The building is its own producer: once it stands, its item is there without any
		// ingredients.
		Processes.Add({ Pit, {}, GetNamedClasses(Pit->GetDefaultObject(), TEXT("mItemType")), { Pit } });
	}
	Processes.Add({ GetMutableDefault<UKRResourceSinkSettings>(), {}, { UKRResourceSinkSettings::GetCouponClass() },
		GetContentClasses(AKRBuildableResourceSink::StaticClass()) });
	for (UClass* const Recipe : GetContentClasses(UKRRecipe::StaticClass()))
	{
		// The recipe as the source is what ties this process to the Recipes set. RunProcesses
		// passes it over until an unlock or a trading post has added the recipe there.
		FProcess Process = { Recipe, GetItems(UKRRecipe::GetIngredients(Recipe)), GetItems(UKRRecipe::GetProducts(Recipe)), {} };
		for (const TSubclassOf<UObject> Producer : UKRRecipe::GetProducedIn(Recipe))
		{
			Process.Producers.Add(Producer);
		}
		Processes.Add(Process);
	}
}

void FGameCourse::Play()
{
	for (UKRMessage* const Message : TObjectRange<UKRMessage>())
	{
		// Only messages from the content folder of the project count. The others get an empty
		// list, so the loop does nothing for them.
		for (UKRUnlock* const Unlock : Message->GetPathName().StartsWith(TEXT("/Game/")) ? GetOwnUnlocks(Message) : TArray<UKRUnlock*>())
		{
			Take(Message, Unlock);
		}
	}
	for (const UKRGamePhase* const Phase : UKRGamePhase::GetAllGamePhaseAssetsSorted())
	{
		// The price is checked before the phase is played, so it must be met from what the world,
		// the messages and the earlier phases gave. A phase that cannot be paid is reported and
		// played all the same, so that later faults still come to light.
		const FString Missing = FindMissing(GetItems(Phase->mCosts));
		if (!Missing.IsEmpty())
		{
			Faults.Add(FString::Printf(TEXT("The phase %s cannot be paid, for want of %s."), *Phase->GetName(), *Missing));
		}
		Exhaust(*Phase);
	}
}

void FGameCourse::Exhaust(const UKRGamePhase& Phase)
{
	// Repeats until a whole pass brings nothing new, because a bought schematic can unlock a
	// recipe whose product pays for the next schematic. It ends because each pass that reports a
	// change has added an item or a schematic from a limited stock of content.
	for (bool bHasChanged = true; bHasChanged;)
	{
		bHasChanged = RunProcesses();
		bHasChanged |= BuySchematics(Phase);
	}
	for (UClass* const Schematic : GetContentClasses(UKRSchematic::StaticClass()))
	{
		// After the loop above, a schematic that is on offer but not taken can only lack part of
		// its price, so FindMissing has something to name.
		if (!Schematics.Contains(Schematic) && IsOffered(Schematic, Phase))
		{
			Faults.Add(FString::Printf(TEXT("%s cannot be paid in the phase %s, for want of %s."), *Schematic->GetName(), *Phase.GetName(),
				*FindMissing(GetItems(UKRSchematic::GetCost(Schematic)))));
		}
	}
	for (const FProcess& Process : Processes)
	{
		UClass* const Recipe = Cast<UClass>(Process.Source);
		if (Recipe && Recipes.Contains(Recipe))
		{
			const FString Missing = FindMissing(Process.Ingredients);
			const bool bHasProducer = Process.Producers.ContainsByPredicate([this](UClass* Producer) { return StandsFor(Producer); });
			if (!Missing.IsEmpty() || !bHasProducer)
			{
				// Missing ingredients go before a missing machine: if both are wanting, the
				// sentence names only the ingredients.
				Faults.AddUnique(FString::Printf(TEXT("%s is unlocked by the phase %s, but cannot be made in it, for want of %s."), *Recipe->GetName(),
					*Phase.GetName(), Missing.IsEmpty() ? TEXT("a machine") : *Missing));
			}
		}
	}
}

bool FGameCourse::RunProcesses()
{
	bool bHasChanged = false;
	for (const FProcess& Process : Processes)
	{
		UClass* const Recipe = Cast<UClass>(Process.Source);
		// Nodes, resources, fuels and the sink settings are no recipes and need no unlock. The
		// cast gives null for a source that is not a class, which also counts as known.
		const bool bIsKnown = !Recipe || !Recipe->IsChildOf<UKRRecipe>() || Recipes.Contains(Recipe);
		const bool bHasProducer = Process.Producers.IsEmpty()
			|| Process.Producers.ContainsByPredicate([this](UClass* Producer) { return StandsFor(Producer); });
		if (!bIsKnown || !bHasProducer || !FindMissing(Process.Ingredients).IsEmpty())
		{
			continue;
		}
		for (UClass* const Product : Process.Products)
		{
			// A radioactive product is left out until there is protection, while the other
			// products of the same process are still taken. Getting the protection is itself a
			// change, so Exhaust makes another pass and tries again.
			const bool bIsOutOfReach = UKRItemDescriptor::GetRadioactiveDecay(Product) > 0.f && !IsProtectedFromRadiation();
			if (!bIsOutOfReach && !Items.Contains(Product))
			{
				bHasChanged = true;
				Items.Add(Product);
				// A descriptor of a building counts as the finished building, which may then serve
				// as a producer for the processes that follow in this same pass.
				if (Product->IsChildOf<UKRBuildDescriptor>())
				{
					AddBuilding(UKRBuildDescriptor::GetBuildClass(Product));
				}
			}
		}
	}
	return bHasChanged;
}

bool FGameCourse::BuySchematics(const UKRGamePhase& Phase)
{
	bool bHasChanged = false;
	for (UClass* const Schematic : GetContentClasses(UKRSchematic::StaticClass()))
	{
		// The price is only checked and not used up. A schematic taken here can make a later one
		// in the list affordable at once.
		if (!Schematics.Contains(Schematic) && IsOffered(Schematic, Phase) && FindMissing(GetItems(UKRSchematic::GetCost(Schematic))).IsEmpty())
		{
			Take(Schematic);
			bHasChanged = true;
		}
	}
	return bHasChanged;
}

bool FGameCourse::IsOffered(UClass* Schematic, const UKRGamePhase& Phase) const
{
	switch (UKRSchematic::GetType(Schematic))
	{
	case ESchematicType::EST_Tutorial: return true;
	// Milestones of earlier phases stay on offer: if the last tier of the phase is 4, tiers 3 and
	// 4 are offered and tier 5 is not.
	case ESchematicType::EST_Milestone: return UKRSchematic::GetTechTier(Schematic) <= Phase.mLastTierOfPhase;
	case ESchematicType::EST_Research: return HasBuilding(AKRBuildableResearchStation::StaticClass()) && TreeOfResearch.Contains(Schematic);
	case ESchematicType::EST_HardDrive:
	case ESchematicType::EST_Alternate: return HasBuilding(AKRBuildableResearchStation::StaticClass());
	case ESchematicType::EST_ResourceSink: return HasBuilding(AKRBuildableResourceSinkShop::StaticClass());
	case ESchematicType::EST_Story:
		return HasBuilding(AKRBuildableResourceSink::StaticClass()) && GetDefault<UKRResourceSinkSettings>()->mCyberCouponSchematic == Schematic;
	// The types without a case of their own can only be found on the map or granted by creative
	// mode.
	default: return PlacedSchematics.Contains(Schematic);
	}
}

void FGameCourse::Take(UClass* Schematic)
{
	Schematics.Add(Schematic);
	for (UKRUnlock* const Unlock : UKRSchematic::GetUnlocks(Schematic))
	{
		Take(Schematic, Unlock);
	}
}

void FGameCourse::Take(const UObject* Owner, UKRUnlock* Unlock)
{
	Unlocks.Emplace(Owner, Unlock);
	for (const FProperty* const Property : TFieldRange<FProperty>(Unlock->GetClass()))
	{
		for (UClass* const Class : GetNamedClasses(Unlock, Property->GetFName()))
		{
			// Recipes come first, whatever the kind of unlock that names them. The remaining
			// classes are sorted by the kind of unlock, and what fits nowhere ends up in Looks.
			if (Class->IsChildOf<UKRRecipe>())
			{
				Recipes.Add(Class);
			}
			else if (Unlock->IsA<UKRUnlockSchematic>())
			{
				// A schematic given by an unlock is taken with all its own unlocks, without asking
				// for its offer or its price.
				Take(Class);
			}
			else if (Unlock->IsA<UKRUnlockGiveItem>() && Class->IsChildOf<UKRItemDescriptor>())
			{
				Items.Add(Class);
			}
			else
			{
				Looks.Add(Class);
			}
		}
	}
}

void FGameCourse::AddBuilding(UClass* Building)
{
	Buildings.Add(Building);
	if (Building->IsChildOf<AKRBuildableTradingPost>())
	{
		// Its hologram builds its parts.
		for (const FProperty* const Property : TFieldRange<FProperty>(Building))
		{
			for (UClass* const Part : GetNamedClasses(Building->GetDefaultObject(), Property->GetFName()))
			{
				if (Part->IsChildOf<UKRRecipe>())
				{
					Recipes.Add(Part);
				}
			}
		}
	}
}

bool FGameCourse::HasBuilding(UClass* Base) const
{
	for (const UClass* const Building : Buildings)
	{
		if (Building->IsChildOf(Base))
		{
			return true;
		}
	}
	return false;
}

bool FGameCourse::StandsFor(UClass* Producer) const
{
	// The build gun needs no building. Otherwise either a building of the wanted class must stand,
	// or one that carries the producer as a part.
	if (Producer->IsChildOf<AKRBuildGun>() || HasBuilding(Producer))
	{
		return true;
	}
	for (const UClass* Building : Buildings)
	{
		// The parts are looked up among the objects that lie inside the class. A workbench may
		// belong to a base class, so for workbenches the search climbs to the parents. For other
		// producers it ends after the building's own class.
		for (; Building; Building = Producer->IsChildOf<UKRWorkBench>() ? Building->GetSuperClass() : nullptr)
		{
			bool bHasBench = false;
			ForEachObjectWithOuter(Building, [&](UObject* Part) { bHasBench |= Part->IsA(Producer); });
			if (bHasBench)
			{
				return true;
			}
		}
	}
	return false;
}

bool FGameCourse::IsProtectedFromRadiation() const
{
	const UClass* const Radiation = GetDefault<UKRRadiationSettings>()->mRadiationDamageType;
	for (UClass* const Item : Items)
	{
		UClass* const Gear = Item->IsChildOf<UKREquipmentDescriptor>() ? UKREquipmentDescriptor::GetEquipmentClass(Item).Get() : nullptr;
		// A mask protects only if whatever it uses up can be had too. Without such a cost the list
		// is empty, and nothing is missing.
		if (Gear && Gear->IsChildOf<AKRGasMask>() && FindMissing(GetNamedClasses(Gear->GetDefaultObject(), TEXT("mCostToUse"))).IsEmpty())
		{
			for (const UObject* const Kind : GetNamedObjects(Gear->GetDefaultObject(), TEXT("mDamageTypesToProtectAgainst")))
			{
				// The mask names damage types as instances, whose exact class is compared. A class
				// derived from the radiation damage does not match.
				if (Kind->GetClass() == Radiation)
				{
					return true;
				}
			}
		}
	}
	return false;
}

FString FGameCourse::FindMissing(const TArray<UClass*>& Wanted) const
{
	TArray<FString> Names;
	for (const UClass* const Item : Wanted)
	{
		if (!Items.Contains(Item))
		{
			Names.Add(Item->GetName());
		}
	}
	// An empty string means that nothing is missing, and callers rely on that. If two of three
	// wanted items are lacking, it reads like "A and B".
	return FString::Join(Names, TEXT(" and "));
}
