#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSettings.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableHubTerminal.h"
#include "Buildables/KRBuildableTradingPost.h"
#include "Character/KRCharacterPlayer.h"
#include "Commands.h"
#include "Components/SkeletalMeshComponent.h"
#include "Creature/KRCreature.h"
#include "Engine/NetConnection.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunModeDescriptor.h"
#include "Equipment/KRWeapon.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Factory/KRLightweightBuildableInstanceRef.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameFramework/PlayerInput.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRBlueprintHologram.h"
#include "Hologram/KRHologram.h"
#include "Input/KRInputLibrary.h"
#include "Input/KRInputMappingContext.h"
#include "Inventory/KRItemPickup.h"
#include "Offers.h"
#include "Player/KRPlayerController.h"
#include "PlayerReports.h"
#include "Resources/KRItemDescriptor.h"
#include "UI/KRGameUI.h"
#include "Walk.h"

namespace
{
	/** For how many seconds a player keeps still after he has turned. The server also learns of his view in this time. */
	constexpr double ReactionTime = 0.3;

	/** How far before a thing a player stops who walks up to it. */
	constexpr double ArmsLength = 150.0;

	FObstacle NoSuchThing(const FPilot& Pilot, const FString& Name)
	{
		return FString::Printf(TEXT("Nothing near is named '%s'. "), *Name) + DescribeSurroundings(Pilot.GetCharacter());
	}

	// --- Walking and looking ---

	/**
	 * Turns the view to a point that may move. The player follows what falls or rolls until it lies still, but nothing for long: a point straight above his
	 * body always stays behind his eyes.
	 */
	void ThenLook(FPilot& Pilot, const TFunction<FVector()>& GetPoint)
	{
		const auto Turn = [&Pilot, GetPoint, Last = FVector::ZeroVector, TimeOfMove = 0.0, TimeOfTurn = 0.0]() mutable
		{
			constexpr double Tolerance = 0.01, LongestPursuit = 2.0;
			FVector Eye;
			FRotator View;
			Pilot.GetController().GetPlayerViewPoint(Eye, View);
			const FVector Way = GetPoint() - Eye;
			const double Now = Pilot.GetStepTime();
			TimeOfMove = std::exchange(Last, Way) == Way ? TimeOfMove : Now;
			TimeOfTurn = Pilot.TurnTowards(Way.Rotation()) <= Tolerance ? TimeOfTurn : Now;
			const bool bGetsAway = Now > LongestPursuit && Now - TimeOfMove < ReactionTime;
			return Unless(Now - TimeOfTurn >= ReactionTime || bGetsAway,
				Pilot.GetController().IsLookInputIgnored() ? TEXT("What is open takes the mouse; 'close' closes it.")
														   : TEXT("The view does not turn that way."));
		};
		Pilot.Then(Turn);
	}

	/** Returns no obstacle unless a window, a popup or the pause menu takes the keys for walking. */
	FObstacle CheckWindows(const FPilot& Pilot)
	{
		const UKRGameUI* const GameUI = Pilot.GetController().GetGameUI();
		const bool bIsOpen = GameUI && (GameUI->HasActiveInteractWidget() || GameUI->GetPopup() || GameUI->IsPauseMenuOpen());
		return Unless(!bIsOpen || !Pilot.GetController().IsMoveInputIgnored(), TEXT("What is open takes the keys; 'close' closes it."));
	}

	FObstacle WalkToPlace(FPilot& Pilot, const FArguments& Arguments)
	{
		constexpr double NearEnough = 50.0;
		ThenWalk(Pilot, { FBox(Arguments.GetPlace(), Arguments.GetPlace()), NearEnough });
		return CheckWindows(Pilot);
	}

	FObstacle LookAtPlace(FPilot& Pilot, const FArguments& Arguments)
	{
		ThenLook(Pilot, [Place = Arguments.GetPlace()] { return Place; });
		return {};
	}

	/**
	 * Returns the box whose centre a player looks at. Of another player that is the pelvis, which is there whether he stands or lies. What only notices
	 * others, such as the lane of a truck station, counts for things without anything solid, and what only shows them for those without even that, such as lifts.
	 */
	FBox GetBounds(const AActor& Thing)
	{
		if (const AKRCharacterPlayer* const Character = Cast<AKRCharacterPlayer>(&Thing))
		{
			return FBox::BuildAABB(Character->GetMesh3P()->GetBoneLocation(TEXT("Pelvis")), Character->GetSimpleCollisionCylinderExtent());
		}
		FBox Solid(ForceInit);
		for (const UPrimitiveComponent* const Component : TInlineComponentArray<UPrimitiveComponent*>(&Thing))
		{
			if (Component->IsRegistered() && Component->IsCollisionEnabled()
				&& Component->GetCollisionResponseToChannels().GetResponse(ECC_Visibility) == ECR_Block)
			{
				Solid += Component->Bounds.GetBox();
			}
		}
		for (const FBox& Box : { Solid, Thing.GetComponentsBoundingBox(), Thing.GetComponentsBoundingBox(true) })
		{
			if (Box.IsValid)
			{
				return Box;
			}
		}
		return FBox(Thing.GetActorLocation(), Thing.GetActorLocation());
	}

	/** Returns the nearest thing of this name, or null. The HUB is only the deck below its parts, so a player means its terminal. */
	AActor* FindGoal(const FPilot& Pilot, const FString& Name)
	{
		AActor* const Thing = FindNearestThing(Pilot.GetCharacter(), Name);
		TArray<AActor*> Parts;
		if (const AKRBuildableTradingPost* const Hub = Cast<AKRBuildableTradingPost>(Thing))
		{
			Hub->GetChildDismantleActors_Implementation(Parts);
		}
		AActor* const* const Terminal = Parts.FindByPredicate([](const AActor* Part) { return Part->IsA<AKRBuildableHubTerminal>(); });
		return Terminal ? *Terminal : Thing;
	}

	/**
	 * Returns the point at the height of the player's eyes around which he turns while the middle of his body is at a place. Wherever he looks, his eyes are on
	 * the line from there.
	 */
	FVector GetHead(const FPilot& Pilot, const FVector& Body)
	{
		FVector Eye;
		FRotator View;
		Pilot.GetController().GetPlayerViewPoint(Eye, View);
		return FVector(Body.X, Body.Y, Body.Z + Eye.Z - Pilot.GetCharacter().GetActorLocation().Z);
	}

	/**
	 * Returns the middle of a thing or, if that is out of the player's reach, a point at the height of his eyes, behind the side that is next to him, and not at
	 * its very corner. If nothing solid is there, as between a frame and the deck below it, he looks at the floor.
	 */
	FVector FindPointInReach(const FPilot& Pilot, const FVector& Body, const FBox& Bounds)
	{
		constexpr double DistanceFromCorner = 40.0;
		const AKRCharacterPlayer& Character = Pilot.GetCharacter();
		const double Reach = Character.GetUseDistance();
		const FVector Head = GetHead(Pilot, Body);
		if (FVector::Dist(Bounds.GetCenter(), Head) <= Reach)
		{
			return Bounds.GetCenter();
		}
		const FVector Inset = Bounds.GetExtent().ComponentMin(FVector(DistanceFromCorner, DistanceFromCorner, 0.0));
		const FVector WayToSide = FBox(Bounds.Min + Inset, Bounds.Max - Inset).GetClosestPointTo(Head) - Head;
		const bool bIsInside = WayToSide.Size2D() < 1.0; // Or on top of it.
		const FVector Way = (bIsInside ? Bounds.GetCenter() - Head : WayToSide).GetSafeNormal();
		const FVector Ahead = Head + Way * 2.0 * ArmsLength;
		const FCollisionQueryParams Params(NAME_None, false, &Character);
		FHitResult Hit;
		const bool bIsSolid = Pilot.GetWorld().LineTraceSingleByChannel(Hit, Head, Head + Way * Reach, ECC_Visibility, Params);
		return bIsSolid ? Ahead : FVector(Ahead.X, Ahead.Y, FMath::Max(Bounds.Min.Z, Body.Z - Character.GetSimpleCollisionHalfHeight()));
	}

	/** Tells what stands between the player at a place and the point of a thing that he would look at. The floor on which it lies does not hide it. */
	FString DescribeCoverOf(AActor& Thing, const FPilot& Pilot, const FVector& Body)
	{
		constexpr ECollisionChannel Interactable = ECC_GameTraceChannel13;
		constexpr double LevelNormal = 0.7, Margin = 10.0; // The server knows his view a little less exactly.
		constexpr double BlindSpot = 60.0; // His eyes are in front of his body, so he does not see the ground below it.
		const FBox Bounds = GetBounds(Thing);
		if (Bounds.Max.Z < Body.Z && FVector::Dist2D(Bounds.GetCenter(), Body) + Bounds.GetExtent().Size2D() < BlindSpot)
		{
			return FString::Printf(TEXT("%s lies at the player's very feet, out of his view."), *GetThingName(&Thing));
		}
		const FCollisionQueryParams Params(NAME_None, false, &Pilot.GetCharacter());
		FHitResult Hit;
		if (!Pilot.GetWorld().SweepSingleByChannel(
				Hit, GetHead(Pilot, Body), FindPointInReach(Pilot, Body, Bounds), FQuat::Identity, Interactable, FCollisionShape::MakeSphere(Margin), Params))
		{
			return {};
		}
		FLightweightBuildableInstanceRef Lightweight;
		const bool bHasNoActor = AKRBuildGun::ResolveLightweightHit(Hit, Lightweight);
		AActor* const Cover = bHasNoActor ? Lightweight.BuildableClass->GetDefaultObject<AActor>() : FHologramHelpers::GetHitActor(Hit);
		const FString Name = GetThingName(Cover);
		const bool bIsFloor = Hit.ImpactNormal.Z > LevelNormal && (Name.IsEmpty() || Bounds.ExpandBy(Margin).IsInsideOrOn(Hit.ImpactPoint));
		// Of two pickups in one place, the larger one hides the other from all sides. Once the player has picked it up, he sees the other.
		const bool bIsHiddenEverywhere = Cover && Cover->IsA<AKRItemPickup>() && GetBounds(*Cover).IsInside(Bounds.GetCenter());
		return Cover == &Thing || bIsFloor || bIsHiddenEverywhere
			? FString()
			: FString::Printf(TEXT("%s stands in front of %s."), Name.IsEmpty() ? TEXT("Something") : *Name, *GetThingName(&Thing));
	}

	/** Turns the view to the middle of a thing or, once the player has walked up to it, to what he can reach of it. */
	template<bool bIsBeforeIt> FObstacle LookAtThing(FPilot& Pilot, const FArguments& Arguments)
	{
		const AActor* const Thing = FindGoal(Pilot, Arguments.Text);
		if (!Thing)
		{
			return NoSuchThing(Pilot, Arguments.Text);
		}
		ThenLook(Pilot,
			[&Pilot, Thing = TWeakObjectPtr<const AActor>(Thing), Bounds = GetBounds(*Thing)]() mutable
			{
				Bounds = Thing.IsValid() ? GetBounds(*Thing) : Bounds;
				return bIsBeforeIt ? FindPointInReach(Pilot, Pilot.GetCharacter().GetActorLocation(), Bounds) : Bounds.GetCenter();
			});
		Pilot.Then(
			[&Pilot, Thing = TWeakObjectPtr<const AActor>(Thing)]
			{
				const AActor* const Target = FindTarget(Pilot.GetCharacter());
				if (Target && Target != Thing.Get())
				{
					Pilot.Print(DescribeView(Pilot.GetCharacter())); // A click would be for that one.
				}
				return FObstacle();
			});
		return {};
	}

	FObstacle WalkToThing(FPilot& Pilot, const FArguments& Arguments)
	{
		AActor* const Thing = FindGoal(Pilot, Arguments.Text);
		if (!Thing)
		{
			return NoSuchThing(Pilot, Arguments.Text);
		}
		const auto DescribeCover = [&Pilot, Thing = TWeakObjectPtr<AActor>(Thing)](const FVector& Body)
		{ return Thing.IsValid() ? DescribeCoverOf(*Thing, Pilot, Body) : FString(); };
		ThenWalk(Pilot, { GetBounds(*Thing), ArmsLength, DescribeCover });
		Pilot.Then([&Pilot, Arguments] { return LookAtThing<true>(Pilot, Arguments); });
		Pilot.Then(
			[&Pilot, DescribeCover]
			{
				if (const FString Cover = DescribeCover(Pilot.GetCharacter().GetActorLocation()); !Cover.IsEmpty())
				{
					Pilot.Print(Cover);
				}
				return FObstacle();
			});
		return CheckWindows(Pilot);
	}

	// --- Keys ---

	/** Returns the key of a name such as "LeftMouseButton" or "Left Mouse Button". */
	FKey FindKey(const FString& Name) { return FKey(*Name.Replace(TEXT(" "), TEXT(""))); }

	FObstacle CheckKey(const FKey& Key) { return Unless(Key.IsValid() && !Key.IsAnalog(), TEXT("There is no such key.")); }

	FObstacle Press(FPilot& Pilot, const FArguments& Arguments)
	{
		const FKey Key = FindKey(Arguments.Text);
		ThenPress(Pilot, Key, Arguments.Numbers.IsEmpty() ? 0.0 : Arguments.Numbers[0]);
		return CheckKey(Key);
	}

	template<bool bDown> FObstacle SetKey(FPilot& Pilot, const FArguments& Arguments)
	{
		const FKey Key = FindKey(Arguments.Text);
		const FObstacle Obstacle = CheckKey(Key);
		if (Obstacle.IsEmpty())
		{
			Pilot.SetKeyDown(Key, bDown);
		}
		return Obstacle;
	}

	/** Lists what the player's keys do, by the groups of the options menu. */
	FObstacle ListKeys(FPilot& Pilot, const FArguments&)
	{
		TArray<UKRInputMappingContext*> Contexts;
		UKRInputLibrary::GetPlayerRebindableMappingContexts(Contexts);
		TArray<FString> Lines;
		for (const UKRInputMappingContext* const Context : Contexts)
		{
			TArray<FString> Keys;
			for (const FEnhancedActionKeyMapping& Mapping : Context->GetMappings())
			{
				FKey Key;
				TArray<FKey> Modifiers;
				if (UKRInputLibrary::GetCurrentMappingForAction(&Pilot.GetController(), Mapping.GetMappingName(), Key, Modifiers))
				{
					Modifiers.Add(Key);
					const FString Names = FString::JoinBy(Modifiers, TEXT(" + "), [](const FKey& Each) { return Each.ToString(); });
					Keys.Add(FString::Printf(TEXT("%s (%s)"), *Mapping.GetDisplayName().ToString(), *Names));
				}
			}
			Lines.Add(Context->mDisplayName.ToString() + TEXT(": ") + FString::Join(Keys, TEXT(", ")));
		}
		Pilot.Print(FString::Join(Lines, TEXT("\n")));
		return {};
	}

	FObstacle Scroll(FPilot& Pilot, const FArguments& Arguments)
	{
		constexpr int32 MaxNotches = 360;
		const int32 Notches = Arguments.GetCount();
		if (FMath::Abs(Notches) > MaxNotches)
		{
			return TEXT("That is too far.");
		}
		for (int32 Notch = 0; Notch < FMath::Abs(Notches); ++Notch)
		{
			Pilot.Then(
				[&Pilot, Notches]
				{
					Pilot.GetController().InputKey({ EKeys::MouseWheelAxis, IE_Axis, FVector(FMath::Sign(Notches), 0.0, 0.0), 1 });
					return FObstacle();
				});
		}
		return {};
	}

	FObstacle TurnHologram(FPilot& Pilot, const FArguments& Arguments)
	{
		constexpr int32 FramesPerNotch = 3; // So long the hologram takes to show the last notch.
		const double Yaw = Arguments.Numbers[0];
		Pilot.Then(
			[&Pilot, Yaw, Frame = 0]() mutable
			{
				const AKRHologram* const Hologram = FindHologram(Pilot.GetCharacter());
				if (!Hologram)
				{
					return DescribePlacement(Pilot.GetCharacter());
				}
				const double Missing = FRotator::NormalizeAxis(Yaw - Hologram->GetActorRotation().Yaw);
				const bool bIsTurned = FMath::Abs(Missing) < 1.0;
				if (!bIsTurned && ++Frame % FramesPerNotch == 0)
				{
					Pilot.GetController().InputKey({ EKeys::MouseWheelAxis, IE_Axis, FVector(FMath::Sign(Missing), 0.0, 0.0), 1 });
				}
				return Unless(bIsTurned, DescribePlacement(Pilot.GetCharacter()));
			});
		return {};
	}

	// --- Fighting ---

	FObstacle Fight(FPilot& Pilot, const FArguments& Arguments)
	{
		constexpr double ReachOfArm = 150.0, ReachOfGun = 1000.0, SecondsBetweenAttacks = 0.4, Patience = 120.0;
		const AKREquipment* const Tool = Pilot.GetCharacter().GetEquipmentInSlot(EEquipmentSlot::ES_ARMS);
		const bool bHasGun = Tool && Tool->IsA<AKRWeapon>();
		const TWeakObjectPtr<AKRCreature> Foe = Cast<AKRCreature>(FindNearestThing(Pilot.GetCharacter(), Arguments.Text));
		if (!Foe.IsValid())
		{
			return FString::Printf(TEXT("No creature near is named '%s'."), *Arguments.Text);
		}
		const auto Attack = [&Pilot, Foe, bHasGun]() -> FObstacle
		{
			const bool bIsOver = !Foe.IsValid() || !Foe->IsAliveAndWell() || !Pilot.GetCharacter().IsAliveAndWell();
			if (bIsOver)
			{
				for (const FKey& Key : { EKeys::W, EKeys::LeftShift, EKeys::SpaceBar, EKeys::LeftMouseButton })
				{
					Pilot.SetKeyDown(Key, false);
				}
				Pilot.Print(Pilot.GetCharacter().IsAliveAndWell() ? TEXT("The creature is dead.") : TEXT("The player is dead."));
				return {};
			}
			bool bAttacks = !bHasGun;
			if (Approach(Pilot, { FBox(Foe->GetActorLocation(), Foe->GetActorLocation()), bHasGun ? ReachOfGun : ReachOfArm }).IsEmpty())
			{
				constexpr double MaxDegreesOffAim = 2.0;
				FVector Eye;
				FRotator View;
				Pilot.GetController().GetPlayerViewPoint(Eye, View);
				// The server traces the shot, and there the creature has moved on.
				const UNetConnection* const Connection = Pilot.GetController().GetNetConnection();
				const FVector Aim = Foe->GetActorLocation() + Foe->GetVelocity() * (Connection ? Connection->AvgLag : 0.0);
				bAttacks = Pilot.TurnTowards((Aim - Eye).Rotation()) <= MaxDegreesOffAim || bAttacks;
			}
			const double Phase = FMath::Fmod(Pilot.GetStepTime(), SecondsBetweenAttacks);
			Pilot.SetKeyDown(EKeys::LeftMouseButton, bAttacks && Phase < SecondsBetweenAttacks / 2.0);
			return TEXT("The fight does not end.");
		};
		Pilot.Then(Attack, Patience);
		return {};
	}

	// --- The build gun ---

	/**
	 * Presses a hot key of the build gun, and adds a step that waits for the gun. It presses the key again if the server's answer to an earlier key has put
	 * the gun away.
	 */
	void PressHotKey(FPilot& Pilot, const TFunction<void()>& Press)
	{
		const UNetConnection* const Connection = Pilot.GetController().GetNetConnection();
		const double AnswerTime = ReactionTime + 2.0 * (Connection ? Connection->AvgLag : 0.0);
		Press();
		Pilot.Then(
			[&Pilot, Press, AnswerTime, TimeOfPress = 0.0]() mutable
			{
				const bool bHasAnswer = Pilot.GetStepTime() - TimeOfPress >= AnswerTime;
				const bool bIsOut = Pilot.GetCharacter().IsBuildGunEquipped();
				if (bHasAnswer && !bIsOut)
				{
					TimeOfPress = Pilot.GetStepTime();
					Press();
				}
				return Unless(bHasAnswer && bIsOut, TEXT("The server has not handed over the build gun."));
			});
	}

	FObstacle Choose(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRCharacterPlayer& Character = Pilot.GetCharacter();
		const AKRBuildGun* const Gun = Character.GetBuildGun();
		if (!Gun || !Character.CanEquipBuildGun())
		{
			return TEXT("The player cannot take out the build gun. ")
				+ (Pilot.GetController().GetIsPhotoMode() ? TEXT("Photo Mode is on, until he presses its key again.") : DescribeView(Character));
		}
		TArray<TSubclassOf<UKRRecipe>> Buildings;
		TArray<TSubclassOf<UKRCustomizationRecipe>> Paints;
		Gun->GetAvailableRecipes(Buildings, Paints);
		const auto IsTheBuilding = [&](TSubclassOf<UKRRecipe> Recipe) { return UKRRecipe::GetRecipeName(Recipe).ToString() == Arguments.Text; };
		const auto IsThePaint = [&](TSubclassOf<UKRCustomizationRecipe> Recipe)
		{ return UKRItemDescriptor::GetItemName(UKRCustomizationRecipe::GetCustomizationDescriptor(Recipe)).ToString() == Arguments.Text; };

		// A hot key puts the gun away if its recipe is active already.
		if (const TSubclassOf<UKRRecipe>* const Building = Buildings.FindByPredicate(IsTheBuilding))
		{
			if (*Building == UKRBlueprintSettings::Get()->mBlueprintRecipeClass.Get())
			{
				return TEXT("The name is missing: 'choose blueprint NAME'. While the build gun is out, 'offers' lists all blueprints.");
			}
			PressHotKey(Pilot,
				[&Pilot, Recipe = *Building]
				{
					if (!Pilot.GetCharacter().GetBuildGun()->CompareActiveRecipeTo(Recipe))
					{
						Pilot.GetCharacter().HotKeyRecipe(Recipe);
					}
				});
		}
		else if (const TSubclassOf<UKRCustomizationRecipe>* const Paint = Paints.FindByPredicate(IsThePaint))
		{
			PressHotKey(Pilot,
				[&Pilot, Recipe = *Paint]
				{
					if (!Pilot.GetCharacter().GetBuildGun()->CompareActiveCustomizationRecipeTo(Recipe))
					{
						Pilot.GetCharacter().HotKeyPaint(Recipe);
					}
				});
		}
		else
		{
			return TEXT("The build menu has no such recipe.") + ExplainSource(Pilot, Arguments.Text);
		}
		return {};
	}

	FObstacle ChooseBlueprint(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRCharacterPlayer& Character = Pilot.GetCharacter();
		const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get(&Pilot.GetWorld());
		UKRBlueprintDescriptor* const Blueprint = Blueprints ? Blueprints->FindBlueprintDescriptor(Arguments.Text) : nullptr;
		if (!Blueprint || !Blueprint->GetRecipeRequirementsAreMet() || !Character.GetBuildGun() || !Character.CanEquipBuildGun())
		{
			return TEXT("The build menu has no such blueprint.");
		}
		PressHotKey(Pilot,
			[&Pilot, Blueprint = TWeakObjectPtr<UKRBlueprintDescriptor>(Blueprint), Name = Arguments.Text]
			{
				if (!Pilot.GetCharacter().GetBuildGun()->IsBlueprintDescriptorActive(Blueprint.Get()))
				{
					Pilot.GetCharacter().HotKeyBlueprint(Name);
				}
			});
		Pilot.Then([&Pilot] { return Unless(FindHologram(Pilot.GetCharacter()), TEXT("The build gun does not show it.")); });
		return {};
	}

	FObstacle ChooseNextMode(FPilot& Pilot, const FArguments&)
	{
		AKRBuildGun* const Gun = Pilot.GetCharacter().GetBuildGun();
		if (!Pilot.GetCharacter().IsBuildGunEquipped() || !Gun->GetCurrentBuildGunMode())
		{
			return TEXT("The build gun offers no modes now.");
		}
		Gun->CycleBuildMode(1);
		Pilot.Print(TEXT("Mode: ") + UKRBuildGunModeDescriptor::GetDisplayName(Gun->GetCurrentBuildGunMode()).ToString());
		return {};
	}

	FObstacle Place(FPilot& Pilot, const FArguments& Arguments)
	{
		const auto Placed = MakeShared<const AKRHologram*>(nullptr);
		ThenLook(Pilot, [Place = Arguments.GetPlace()] { return Place; });
		Pilot.Then(
			[&Pilot, Placed]
			{
				const AKRHologram* const Hologram = FindHologram(Pilot.GetCharacter());
				*Placed = Hologram;
				const bool bIsAccepted = Hologram && Hologram->CanTakeNextBuildStep();
				if (bIsAccepted && Hologram->GetHologramMaterialState() == EHologramMaterialState::HMS_WARNING)
				{
					Pilot.Print(DescribePlacement(Pilot.GetCharacter()));
				}
				return Unless(bIsAccepted, DescribePlacement(Pilot.GetCharacter()) + TEXT(" ") + DescribeView(Pilot.GetCharacter()));
			});
		ThenPress(Pilot, EKeys::LeftMouseButton);
		// The last click of a building brings a new hologram. A blueprint takes a single click and keeps its hologram.
		Pilot.Then(
			[&Pilot, Placed]
			{
				if (FindHologram(Pilot.GetCharacter()) == *Placed && !Cast<AKRBlueprintHologram>(*Placed))
				{
					Pilot.Print(TEXT("It is not finished: it takes another point, or a click with the right mouse button to begin anew."));
				}
				return FObstacle();
			});
		return {};
	}
}

void ThenPress(FPilot& Pilot, const FKey& Key, double Seconds)
{
	const auto Set = [&Pilot, Key](bool bDown)
	{
		return [&Pilot, Key, bDown]
		{
			Pilot.SetKeyDown(Key, bDown);
			return FObstacle();
		};
	};
	Pilot.Then(Set(true));
	Pilot.ThenPause(Seconds);
	Pilot.Then(Set(false));
	Pilot.ThenPause(0.0); // The release takes effect in the next frame.
}

TArray<FCommand> MakeBodyCommands()
{
	return {
		{ TEXT("walk to X Y"), TEXT("walks to a place, straight ahead or round what stands in the way"), &WalkToPlace },
		{ TEXT("walk to NAME"), TEXT("walks up to the nearest building, pickup, crate or player of this name, and looks at it"), &WalkToThing },
		{ TEXT("look at X Y Z"), TEXT("turns the view to a point"), &LookAtPlace },
		{ TEXT("look at NAME"), TEXT("turns the view to the nearest thing of this name, and tells if a click would be for another one"), &LookAtThing<false> },
		{ TEXT("press KEY for SECONDS"), TEXT("holds a key for a time; after 'press X', a second of LeftMouseButton dismantles what he looks at"), &Press,
			NoPatience },
		{ TEXT("press KEY"), TEXT("taps a key, such as E, One or LeftMouseButton"), &Press, NoPatience },
		{ TEXT("hold KEY"), TEXT("keeps a key down, such as LeftControl to let a wall replace the one that stands there"), &SetKey<true>, NoPatience },
		{ TEXT("release KEY"), TEXT("lets go of a key that is kept down"), &SetKey<false>, NoPatience },
		{ TEXT("keys"), TEXT("lists what the keys do, such as building and dismantling"), &ListKeys },
		{ TEXT("scroll N"), TEXT("turns the mouse wheel, which turns a hologram"), &Scroll, NoPatience },
		{ TEXT("turn to DEGREES"), TEXT("turns the mouse wheel until the hologram faces that way"), &TurnHologram, NoPatience },
		{ TEXT("fight CREATURE"), TEXT("attacks the nearest creature of this name with the tool in his hands, until one of the two is dead"), &Fight },
		{ TEXT("choose blueprint NAME"), TEXT("chooses a saved blueprint in the build menu"), &ChooseBlueprint },
		{ TEXT("choose RECIPE"), TEXT("chooses a building or a paint in the build menu"), &Choose },
		{ TEXT("next mode"), TEXT("chooses the next mode of the build gun, such as a row of foundations"), &ChooseNextMode },
		{ TEXT("place X Y Z"), TEXT("looks at a point and clicks, or fails with the reason why the hologram is refused"), &Place },
	};
}
