/*
 * Turns the state of the game into text: what the player can choose now, what it costs, and why a
 * wanted thing is out of reach. DescribeOffers picks one list by the build gun or the open window,
 * and its helpers query the managers of the current world anew on each call, so nothing is kept
 * between calls. FindOffered is the shared filter behind the schematic lists and FindOffer, so a
 * schematic that was listed can also be found by its name. ExplainMissingOffer and
 * ExplainMissingLaunch give the reasons once a search or a launch has come to nothing.
 */
#include "Offers.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSettings.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableHubTerminal.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildableResearchStation.h"
#include "Buildables/KRBuildableResourceSinkShop.h"
#include "Buildables/KRBuildableSpaceElevator.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGun.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Inventory/KRWorkBench.h"
#include "Player/KREmote.h"
#include "PlayerReports.h"
#include "Progression/KRGamePhase.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRHardDrive.h"
#include "Progression/KRHardDriveSettings.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRResearchTree.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockTypes.h"
#include "Windows.h"
#include "World/KRDropPod.h"

namespace
{
	// DescribeOffers passes both types for the hub terminal, so tutorials and milestones share one
	// list, while the sink shop passes a single type.
	const TArray<ESchematicType> HubTypes = { ESchematicType::EST_Tutorial, ESchematicType::EST_Milestone };

	// This name is also the key that FindOffer and ExplainMissingOffer compare with, so a player
	// can type what a list has shown. FString compares without regard to case.
	FString GetName(TSubclassOf<UKRSchematic> Schematic) { return UKRSchematic::GetSchematicDisplayName(Schematic).ToString(); }
	FString DescribeOffer(const FString& Name, const TArray<FItemAmount>& Price) { return Name + TEXT(": ") + DescribeAmounts(Price); }

	/** Lists what an unlock gives. A kind of unlock without names of its own is called by its class, such as "Inventory Slot". */
	TArray<FString> NameGifts(const UKRUnlock& Unlock)
	{
		TArray<FString> Names;
		if (const UKRUnlockRecipe* const Recipes = Cast<UKRUnlockRecipe>(&Unlock))
		{
			for (const TSubclassOf<UKRRecipe> Recipe : Recipes->GetRecipesToUnlock())
			{
				// A paint goes by the look that it gives, as in DescribeBuildMenu, so
				// ExplainSource finds it under the name that players see. The null check has to
				// come first, because IsChildOf is called on the class itself.
				const bool bIsPaint = Recipe && Recipe->IsChildOf<UKRCustomizationRecipe>();
				Names.Add(bIsPaint ? UKRItemDescriptor::GetItemName(UKRCustomizationRecipe::GetCustomizationDescriptor(Recipe.Get())).ToString()
								   : UKRRecipe::GetRecipeName(Recipe).ToString());
			}
		}
		else if (const UKRUnlockSchematic* const Schematics = Cast<UKRUnlockSchematic>(&Unlock))
		{
			for (const TSubclassOf<UKRSchematic> Schematic : Schematics->GetSchematicsToUnlock())
			{
				Names.Add(GetName(Schematic));
			}
		}
		else if (const UKRUnlockGiveItem* const Items = Cast<UKRUnlockGiveItem>(&Unlock))
		{
			// All items of one unlock share a single entry with their amounts, whereas the loops
			// in the other branches add one entry for each thing.
			Names.Add(DescribeAmounts(Items->GetItemsToGive()));
		}
		else if (const UKRUnlockEmote* const Emotes = Cast<UKRUnlockEmote>(&Unlock))
		{
			for (const TSubclassOf<UKREmote> Emote : Emotes->GetEmotesToUnlock())
			{
				// The prefix belongs to the entry. ExplainSource compares whole entries, so the
				// bare name of an emote does not match here.
				Names.Add(TEXT("the emote ") + UKREmote::GetEmoteName(Emote).ToString());
			}
		}
		else if (const UKRUnlockScannableResource* const Resources = Cast<UKRUnlockScannableResource>(&Unlock))
		{
			for (const FScannableResourcePair& Pair : Resources->GetResourcesToAddToScanner())
			{
				Names.Add(TEXT("scans for ") + UKRItemDescriptor::GetItemName(Pair.ResourceDescriptor).ToString());
			}
		}
		else
		{
			// GetName leaves out the U of a native class, so KRUnlockInventorySlot becomes
			// UnlockInventorySlot, then InventorySlot, and NameToDisplayString puts the space in.
			// "KR" has to go before "Unlock", because RemoveFromStart looks only at the beginning.
			// Unreal ends the names of classes that come from Blueprint assets with _C.
			FString Kind = Unlock.GetClass()->GetName();
			Kind.RemoveFromStart(TEXT("KR"));
			Kind.RemoveFromStart(TEXT("Unlock"));
			Kind.RemoveFromStart(TEXT("_"));
			Kind.RemoveFromEnd(TEXT("_C"));
			Names.Add(FName::NameToDisplayString(Kind, false));
		}
		return Names;
	}

	// Puts the gifts behind the price. The part about unlocks is left out when DescribeGifts finds
	// none, so the line does not end in an empty list.
	FString DescribeOffer(TSubclassOf<UKRSchematic> Schematic, const TArray<FItemAmount>& Price)
	{
		const FString Gifts = DescribeGifts(Schematic);
		return DescribeOffer(GetName(Schematic), Price) + (Gifts.IsEmpty() ? FString() : TEXT(". Unlocks: ") + Gifts);
	}

	// Takes the lines by value because Sort works in place. The order of the text thus does not
	// depend on the order in which the managers report.
	FString ListOffers(TArray<FString> Offers)
	{
		Offers.Sort();
		return FString::Join(Offers, TEXT("\n"));
	}

	/** Tells what the first product of a recipe is for, to stand behind the price. It is empty for a product without a description. */
	FString DescribePurpose(TSubclassOf<UKRRecipe> Recipe)
	{
		// A recipe can have several products, but only the first is described. Products[0] is read
		// only if there is one.
		const TArray<FItemAmount> Products = UKRRecipe::GetProducts(Recipe);
		const FString Purpose = Products.IsEmpty() ? FString() : UKRItemDescriptor::GetItemDescription(Products[0].ItemClass).ToString();
		return Purpose.IsEmpty() ? FString() : TEXT(". ") + Purpose;
	}

	/** Lists the blueprints that the players can build. */
	TArray<FString> DescribeBlueprints(UWorld& World)
	{
		TArray<UKRBlueprintDescriptor*> Blueprints;
		AKRBlueprintSubsystem::GetBlueprintDescriptors(Blueprints, &World);
		TArray<FString> Offers;
		for (const UKRBlueprintDescriptor* const Blueprint : Blueprints)
		{
			if (Blueprint->GetRecipeRequirementsAreMet())
			{
				TArray<FItemAmount> Price;
				Blueprint->GetBlueprintCost(Price);
				// ListOffers sorts by the whole line, so the common first word keeps the
				// blueprints together among the buildings.
				Offers.Add(DescribeOffer(TEXT("Blueprint ") + Blueprint->GetItemNameFromInstanceAsString(), Price));
			}
		}
		return Offers;
	}

	FString DescribeBuildMenu(const AKRBuildGun& Gun)
	{
		TArray<TSubclassOf<UKRRecipe>> Buildings;
		TArray<TSubclassOf<UKRCustomizationRecipe>> Paints;
		Gun.GetAvailableRecipes(Buildings, Paints);
		TArray<FString> Offers;
		for (const TSubclassOf<UKRRecipe> Building : Buildings)
		{
			if (Building == UKRBlueprintSettings::Get()->mBlueprintRecipeClass.Get()) // It stands for all blueprints.
			{
				Offers.Append(DescribeBlueprints(*Gun.GetWorld()));
				// Without this, the recipe that stands for the blueprints would get a line of its
				// own, as if it were a building.
				continue;
			}
			Offers.Add(DescribeOffer(UKRRecipe::GetRecipeName(Building).ToString(), UKRRecipe::GetIngredients(Building)) + DescribePurpose(Building));
		}
		for (const TSubclassOf<UKRCustomizationRecipe> Paint : Paints)
		{
			const TSubclassOf<UKRItemDescriptor> Look = UKRCustomizationRecipe::GetCustomizationDescriptor(Paint);
			Offers.Add(DescribeOffer(UKRItemDescriptor::GetItemName(Look).ToString(), UKRRecipe::GetIngredients(Paint)));
		}
		return ListOffers(Offers);
	}

	FString DescribeRecipes(const FPilot& Pilot, const UObject& Producer)
	{
		TArray<TSubclassOf<UKRRecipe>> Recipes;
		if (const AKRRecipeManager* const Manager = AKRRecipeManager::Get(&Pilot.GetWorld()))
		{
			// The class of the producer decides, so two machines of the same class get the same
			// list. Without a manager, the list stays empty.
			Manager->GetAvailableRecipesForProducer(Producer.GetClass(), Recipes);
		}
		TArray<FString> Offers;
		for (const TSubclassOf<UKRRecipe> Recipe : Recipes)
		{
			Offers.Add(FString::Printf(TEXT("%s: %s from %s"), *UKRRecipe::GetRecipeName(Recipe).ToString(), *DescribeAmounts(UKRRecipe::GetProducts(Recipe)),
						   *DescribeAmounts(UKRRecipe::GetIngredients(Recipe)))
				+ DescribePurpose(Recipe));
		}
		return ListOffers(Offers);
	}

	/** Returns the schematics that the player can buy now. */
	TArray<TSubclassOf<UKRSchematic>> FindOffered(const FPilot& Pilot, const TArray<ESchematicType>& Types)
	{
		TArray<TSubclassOf<UKRSchematic>> Offered;
		const AKRSchematicManager* const Manager = AKRSchematicManager::Get(&Pilot.GetWorld());
		if (Manager)
		{
			Manager->GetAvailableNonPurchasedSchematicsOfTypes(Types, Offered);
		}
		// The manager also lists what lies in a locked tier, and what this player has bought for himself alone.
		Offered.RemoveAll(
			[&](TSubclassOf<UKRSchematic> Each)
			{
				// Manager needs no check here: without it, Offered is empty and this predicate is
				// not called. A schematic stays only if its state is Available and this player has
				// not bought it.
				return UKRSchematic::GetSchematicState(Each, &Pilot.GetWorld()) != ESchematicState::ESS_Available
					|| Manager->IsSchematicPurchased(Each, &Pilot.GetController());
			});
		return Offered;
	}

	FString DescribeSchematics(const FPilot& Pilot, const TArray<ESchematicType>& Types)
	{
		TArray<FString> Offers;
		for (const TSubclassOf<UKRSchematic> Each : FindOffered(Pilot, Types))
		{
			// The reference can be taken without a check, because FindOffered returns schematics
			// only if the manager exists.
			const AKRSchematicManager& Manager = *AKRSchematicManager::Get(&Pilot.GetWorld());
			// Something must have been paid in as well. A schematic that counts as paid off with
			// nothing paid in keeps its normal line instead of the hint about 'pay'.
			const bool bIsPaid = !Manager.GetPaidOffCostFor(Each).IsEmpty() && Manager.IsSchematicPaidOff(Each);
			Offers.Add(bIsPaid ? FString::Printf(TEXT("%s: It is paid. 'pay %s' launches it when the ship is here."), *GetName(Each), *GetName(Each))
							   : DescribeOffer(Each, Manager.GetRemainingCostFor(Each)));
		}
		return ListOffers(Offers);
	}

	/** Describes a research that somebody has paid for already. It is empty for any other research. */
	FString DescribeProgress(const AKRResearchManager& Research, TSubclassOf<UKRSchematic> Schematic)
	{
		// This comes before the question about ongoing research, so a finished one is reported as
		// waiting and not with a time left.
		if (Research.IsResearchComplete(Schematic))
		{
			return GetName(Schematic) + TEXT(": It is done, and its result waits.");
		}
		return Research.IsResearchBeingConducted(Schematic)
			? FString::Printf(TEXT("%s: It is under way for another %.0f seconds."), *GetName(Schematic), Research.GetOngoingResearchTimeLeft(Schematic))
			: FString();
	}

	FString DescribeResearch(const FPilot& Pilot)
	{
		AKRResearchManager* const Research = AKRResearchManager::Get(&Pilot.GetWorld());
		const AKRSchematicManager* const Manager = AKRSchematicManager::Get(&Pilot.GetWorld());
		TArray<FString> Offers;
		TArray<TSubclassOf<UKRResearchTree>> Trees;
		TArray<UKRHardDrive*> HardDrives;
		// The loops below use both managers without a check. They have nothing to walk through
		// unless both exist, since the lists are filled only here.
		if (Research && Manager)
		{
			Research->GetAllResearchTrees(Trees);
			Research->GetUnclaimedHardDrives(HardDrives);
		}
		for (const TSubclassOf<UKRResearchTree> Tree : Trees)
		{
			// A locked tree yields an empty array in place of its nodes, so none of its research
			// is shown.
			for (UKRResearchTreeNode* const Node : Research->IsResesearchTreeUnlocked(Tree) ? UKRResearchTree::GetNodes(Tree) : TArray<UKRResearchTreeNode*>())
			{
				const TSubclassOf<UKRSchematic> Schematic = Node->GetNodeSchematic();
				if (Schematic && !Manager->IsSchematicPurchased(Schematic))
				{
					const FString Progress = DescribeProgress(*Research, Schematic);
					// A research that runs or waits for its result shows that state instead of a
					// price, as it cannot be bought again now.
					Offers.Add(Progress.IsEmpty() ? DescribeOffer(Schematic, UKRSchematic::GetCost(Schematic)) : Progress);
				}
			}
		}
		// The reading of a hard drive is asked for apart from the trees. DescribeProgress is empty
		// unless it runs or is done, so an idle one adds no line.
		if (const FString Reading = Research ? DescribeProgress(*Research, UKRHardDriveSettings::GetHardDriveResearchSchematic()) : FString();
			!Reading.IsEmpty())
		{
			Offers.Add(Reading);
		}
		for (const UKRHardDrive* const HardDrive : HardDrives)
		{
			TArray<TSubclassOf<UKRSchematic>> Lessons;
			HardDrive->GetSchematics(Lessons);
			// One line stands for one unclaimed reel and joins its choices, since only one of them
			// can be had.
			Offers.Add(TEXT("A memory reel teaches one of: ") + FString::JoinBy(Lessons, TEXT(", "), &GetName));
		}
		return ListOffers(Offers);
	}

	/** Tells what opens a drop pod. It is empty once the pod is open. */
	FString DescribeReward(const AKRDropPod& Pod)
	{
		const FKRDropPodUnlockCost Cost = Pod.GetUnlockCost();
		// This comes before the kinds of cost, so an open pod names no price, whatever it had
		// cost.
		if (Pod.HasBeenOpened())
		{
			return FString();
		}
		if (Cost.CostType == EKRDropPodUnlockCostType::Power)
		{
			return FString::Printf(
				TEXT("The reward: %.0f MW of power, which the pod %s"), Cost.PowerConsumption, Pod.GetHasPower() ? TEXT("has") : TEXT("does not get"));
		}
		// A cost that is neither power nor an item goes through the same text with an empty list
		// of amounts.
		return DescribeOffer(TEXT("The reward"), Cost.CostType == EKRDropPodUnlockCostType::Item ? TArray{ Cost.ItemCost } : TArray<FItemAmount>());
	}

	FString DescribeNextPhase(const FPilot& Pilot)
	{
		const AKRGamePhaseManager* const Phases = AKRGamePhaseManager::Get(&Pilot.GetWorld());
		// Either no manager or no target phase leads to an empty answer, so Phases can be used
		// below without another check.
		const UKRGamePhase* const Next = Phases ? Phases->GetTargetGamePhase() : nullptr;
		if (!Next)
		{
			return FString();
		}
		// Unlike GetCostForGamePhase, this price holds under every rule of the session.
		TArray<FRemainingPhaseCost> Remaining;
		Phases->GetRemainingPhaseCosts(Remaining);
		TArray<FItemAmount> Price;
		for (const FRemainingPhaseCost& Each : Remaining)
		{
			Price.Emplace(Each.ItemClass, Each.RemainingCost);
		}
		return DescribeOffer(Next->mDisplayName.ToString(), Price);
	}
}

FString DescribeGifts(TSubclassOf<UKRSchematic> Schematic)
{
	TArray<FString> Names;
	for (const UKRUnlock* const Unlock : UKRSchematic::GetUnlocks(Schematic))
	{
		// An entry of the list may be null; it then adds no names.
		Names.Append(Unlock ? NameGifts(*Unlock) : TArray<FString>());
	}
	return FString::Join(Names, TEXT(", "));
}

FString ExplainSource(const FPilot& Pilot, const FString& Name)
{
	const AKRSchematicManager* const Manager = AKRSchematicManager::Get(&Pilot.GetWorld());
	TArray<TSubclassOf<UKRSchematic>> All;
	for (const ESchematicType Type : { ESchematicType::EST_Tutorial, ESchematicType::EST_Milestone, ESchematicType::EST_Research,
			 ESchematicType::EST_ResourceSink, ESchematicType::EST_Alternate })
	{
		if (Manager)
		{
			Manager->GetAllSchematicsOfType(Type, All);
		}
	}
	for (const TSubclassOf<UKRSchematic> Each : All)
	{
		// A purchased schematic yields an empty array, so its unlocks are passed over. Manager
		// exists whenever this loop runs, because All is filled only through it.
		for (const UKRUnlock* const Unlock : Manager->IsSchematicPurchased(Each) ? TArray<UKRUnlock*>() : UKRSchematic::GetUnlocks(Each))
		{
			if (Unlock && NameGifts(*Unlock).Contains(Name))
			{
				// The first match ends the search. The text begins with a space, so that it can
				// stand right behind another sentence.
				return FString::Printf(TEXT(" '%s' unlocks it."), *GetName(Each));
			}
		}
	}
	return FString();
}

FString DescribeOffers(const FPilot& Pilot)
{
	// The build gun goes before the windows: while it is out, an open window is not looked at.
	if (Pilot.GetCharacter().IsBuildGunEquipped())
	{
		return DescribeBuildMenu(*Pilot.GetCharacter().GetBuildGun());
	}
	const AActor* const Open = FindOpen<AActor>(Pilot);
	if (!Open)
	{
		return FString();
	}
	if (Open->IsA<AKRBuildableHubTerminal>())
	{
		return DescribeSchematics(Pilot, HubTypes);
	}
	if (Open->IsA<AKRBuildableResourceSinkShop>())
	{
		return DescribeSchematics(Pilot, { ESchematicType::EST_ResourceSink });
	}
	if (Open->IsA<AKRBuildableResearchStation>())
	{
		return DescribeResearch(Pilot);
	}
	if (const AKRDropPod* const Pod = Cast<AKRDropPod>(Open))
	{
		return DescribeReward(*Pod);
	}
	if (Open->IsA<AKRBuildableSpaceElevator>())
	{
		return DescribeNextPhase(Pilot);
	}
	// A work bench is a component of the open actor, while a manufacturer is the actor itself. If
	// an actor has a bench, the bench counts as the producer and its class selects the recipes.
	const UKRWorkBench* const Bench = Open->FindComponentByClass<UKRWorkBench>();
	const UObject* const Producer = Bench ? static_cast<const UObject*>(Bench) : Cast<AKRBuildableManufacturer>(Open);
	return Producer ? DescribeRecipes(Pilot, *Producer) : FString();
}

TSubclassOf<UKRSchematic> FindOffer(const FPilot& Pilot, const TArray<ESchematicType>& Types, const FString& Name)
{
	const TArray<TSubclassOf<UKRSchematic>> Offered = FindOffered(Pilot, Types);
	const TSubclassOf<UKRSchematic>* const Found = Offered.FindByPredicate([&Name](TSubclassOf<UKRSchematic> Each) { return GetName(Each) == Name; });
	// Found points into the local array, so the class itself is returned and not the pointer.
	return Found ? *Found : nullptr;
}

FString ExplainMissingOffer(const FPilot& Pilot, const TArray<ESchematicType>& Types, const FString& Name)
{
	const AKRSchematicManager* const Manager = AKRSchematicManager::Get(&Pilot.GetWorld());
	const AKRGamePhaseManager* const Phases = AKRGamePhaseManager::Get(&Pilot.GetWorld());
	TArray<TSubclassOf<UKRSchematic>> All;
	// If either manager is missing, no type is searched and the answer is that there is no such
	// thing. Past that answer, both managers can be used without a check.
	for (const ESchematicType Type : Manager&& Phases ? Types : TArray<ESchematicType>())
	{
		Manager->GetAllSchematicsOfType(Type, All);
	}
	const TSubclassOf<UKRSchematic>* const Found = All.FindByPredicate([&Name](TSubclassOf<UKRSchematic> Each) { return GetName(Each) == Name; });
	if (!Found)
	{
		return TEXT("There is no such thing; 'offers' lists what there is.");
	}
	// Ownership is checked before the tier, so a schematic that the player has is not reported as
	// locked.
	if (Manager->IsSchematicPurchased(*Found, &Pilot.GetController()))
	{
		return TEXT("The players have it already.");
	}
	const int32 Tier = UKRSchematic::GetTechTier(*Found);
	const UKRGamePhase* const Phase = Phases->GetGamePhaseFromTechTier(Tier);
	const UKRGamePhase* const Current = Phases->GetCurrentGamePhase();
	// A phase counts as ahead only if the current one is less than it. If either is unknown, the
	// more general answer below is given.
	if (Phase && Current && *Current < *Phase)
	{
		return FString::Printf(TEXT("Tier %d is locked until the phase '%s'."), Tier, *Phase->mDisplayName.ToString());
	}
	return TEXT("Something else comes first; 'offers' lists what there is now.");
}

FString ExplainMissingLaunch(const FPilot& Pilot, TSubclassOf<UKRSchematic> Milestone)
{
	const AKRSchematicManager* const Manager = AKRSchematicManager::Get(&Pilot.GetWorld());
	if (!Manager)
	{
		return NoAnswer;
	}
	// The payment is checked before the ship, because the time until its return matters only once
	// nothing is missing.
	if (!Manager->IsSchematicPaidOff(Milestone))
	{
		return FString::Printf(TEXT("Paid so far: %s. Still missing: %s. "), *DescribeAmounts(Manager->GetPaidOffCostFor(Milestone)),
				   *DescribeAmounts(Manager->GetRemainingCostFor(Milestone)))
			+ DescribeBelongings(Pilot.GetCharacter());
	}
	// It is paid and the ship is here, so neither known reason holds, and only NoAnswer is left to
	// say.
	return Manager->IsShipAtTradingPost()
		? FString(NoAnswer)
		: FString::Printf(TEXT("It is paid, but the ship is away for another %.0f seconds."), Manager->GetTimeUntilShipReturn());
}
