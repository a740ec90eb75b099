/*
 * Moves a game's progression forward or back on request: schematics, research, recipes and other
 * unlocks, game phases and the onboarding. As a rule a cheat looks up a manager or subsystem of
 * the world, hands it the request, and does nothing when the lookup yields null. The bodies that
 * end in _Implementation are the receiving side of Unreal's remote calls, so a direct call to one
 * runs at once on the same machine. Batches of schematics go through GrantSchematics, and some
 * cheats hold GCheatNoMessages at true meanwhile. The dumps at the end read the managers and write
 * to the log.
 */
#include "Debug/KRCheatHelpers.h"
#include "Debug/KRCheatManager.h"
#include "Engine/World.h"
#include "KRConstants.h"
#include "KRFiniteNumbers.h"
#include "KRGameRulesSubsystem.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Map/KRScannableTypes.h"
#include "Player/KREmote.h"
#include "Progression/KRGamePhase.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "Progression/KRSchematic.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Resources/KRResourceDescriptor.h"
#include "Resources/KRTapeData.h"
#include "Settings/KRAdvancedGameSettings.h"

namespace
{
	/** Grants the schematics that nobody has purchased yet and whose access checks pass. */
	void GrantSchematics( AKRSchematicManager& manager, const TArray<TSubclassOf<UKRSchematic>>& schematics )
	{
		for( const TSubclassOf<UKRSchematic> Schematic : schematics )
		{
			// Asked right before each grant, not once for the whole list, so the answer takes
			// account of what earlier grants in this loop have changed.
			if( !manager.IsSchematicPurchased( Schematic ) )
			{
				// The second argument is null because a batch is granted in no character's name.
				// Server_UnlockSpecificSchematic passes the caller's character there, and a fourth
				// argument that is left out here.
				manager.GiveAccessToSchematic( Schematic, nullptr, true );
			}
		}
	}

	// Collects all schematics of one type and leaves it to GrantSchematics to pass over the
	// purchased ones. It does not touch GCheatNoMessages: a caller that wants the flag set has to
	// hold the guard around this call.
	void GrantSchematicsOfType( UWorld* world, ESchematicType type )
	{
		if( AKRSchematicManager* const Manager = AKRSchematicManager::Get( world ) )
		{
			TArray<TSubclassOf<UKRSchematic>> Schematics;
			Manager->GetAllSchematicsOfType( type, Schematics );
			GrantSchematics( *Manager, Schematics );
		}
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Rules

void UKRCheatManager::NoUnlockCost( bool enabled )
{
	// The setting is kept in two places, the rules subsystem and the advanced game settings. Each
	// is looked up and tested on its own, so a missing one does not keep the other from being set.
	if( AKRGameRulesSubsystem* const Rules = AKRGameRulesSubsystem::Get( GetWorld() ) )
	{
		Rules->SetNoUnlockCost( enabled );
	}
	if( IKROptionInterface* const Options = GetWorld()->GetSubsystem<UKRAdvancedGameSettings>() )
	{
		// Writes the same value to the option, so that the two places agree after the call.
		Options->ForceSetOptionValue( KRGameRules::NoUnlockCost, FVariant( enabled ), this );
	}
}

// Reads the rules subsystem alone, not the option that NoUnlockCost writes as well. Without a
// subsystem the answer is false.
bool UKRCheatManager::NoUnlockCost_Get()
{
	const AKRGameRulesSubsystem* const Rules = AKRGameRulesSubsystem::Get( GetWorld() );
	return Rules && Rules->GetNoUnlockCost();
}

// Works in one direction: there is no flag to pass, unlike NoUnlockCost, so a second call does not
// switch the mode off again.
void UKRCheatManager::EnableCreativeMode()
{
	if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
	{
		GameState->SetCreativeModeEnabled();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Schematics and research

void UKRCheatManager::Server_GiveAllSchematics_Implementation()
{
	// The guard sets the flag for the rest of this function and puts the former value back on the
	// way out. The grants have to happen inside this scope to be covered by it.
	const TGuardValue<bool> NoMessages( GCheatNoMessages, true );
	if( AKRSchematicManager* const Manager = AKRSchematicManager::Get( GetWorld() ) )
	{
		Manager->Cheat_GiveAllSchematics();
	}
}

void UKRCheatManager::Server_GiveAllSchematicsAndPhases_Implementation()
{
	// Calls the body directly, so the schematics are granted before the phases are unlocked. The
	// guard in that body has ended when it returns, which is why the next line needs one of its
	// own.
	Server_GiveAllSchematics_Implementation();
	const TGuardValue<bool> NoMessages( GCheatNoMessages, true );
	if( AKRGamePhaseManager* const Manager = AKRGamePhaseManager::Get( GetWorld() ) )
	{
		Manager->UnlockAllGamePhases();
	}
}

void UKRCheatManager::Server_GiveAvailableSchematics_Implementation()
{
	const TGuardValue<bool> NoMessages( GCheatNoMessages, true );
	if( AKRSchematicManager* const Manager = AKRSchematicManager::Get( GetWorld() ) )
	{
		TArray<TSubclassOf<UKRSchematic>> Schematics;
		// The list is taken once, before the first grant. If granting one schematic makes another
		// available, the second is not in this list and needs another run of the cheat.
		Manager->GetAvailableSchematicsOfTypes( { ESchematicType::EST_Milestone, ESchematicType::EST_Tutorial }, Schematics );
		GrantSchematics( *Manager, Schematics );
	}
}

void UKRCheatManager::Server_GiveActiveMilestoneSchematic_Implementation()
{
	AKRSchematicManager* const Manager = AKRSchematicManager::Get( GetWorld() );
	// There may be no active schematic, and then nothing is granted. This path skips the purchase
	// check of GrantSchematics and hands the active schematic straight to the manager.
	if( Manager && Manager->GetActiveSchematic() )
	{
		Manager->GiveAccessToSchematic( Manager->GetActiveSchematic(), nullptr, true );
	}
}

// Cheat and story schematics are granted without a guard, so GCheatNoMessages keeps whatever value
// it had.
void UKRCheatManager::Server_GiveCheatSchematics_Implementation() { GrantSchematicsOfType( GetWorld(), ESchematicType::EST_Cheat ); }

void UKRCheatManager::Server_GivePrototypeSchematics_Implementation()
{
	// Needed here because GrantSchematicsOfType leaves the flag alone.
	const TGuardValue<bool> NoMessages( GCheatNoMessages, true );
	GrantSchematicsOfType( GetWorld(), ESchematicType::EST_Prototype );
}

void UKRCheatManager::Server_GiveStorySchematics_Implementation() { GrantSchematicsOfType( GetWorld(), ESchematicType::EST_Story ); }

void UKRCheatManager::Server_GiveSchematicsOfTier_Implementation( int32 tier )
{
	const TGuardValue<bool> NoMessages( GCheatNoMessages, true );
	if( AKRSchematicManager* const Manager = AKRSchematicManager::Get( GetWorld() ) )
	{
		TArray<TSubclassOf<UKRSchematic>> Schematics;
		Manager->GetAllSchematicsOfType( ESchematicType::EST_Milestone, Schematics );
		// Keeps the milestones of exactly this tier, not those of the tiers below. With tier 3, a
		// list of tiers 2, 3, 3 and 5 shrinks to the two entries of tier 3.
		Schematics.RemoveAll( [ tier ]( TSubclassOf<UKRSchematic> schematic ) { return UKRSchematic::GetTechTier( schematic ) != tier; } );
		GrantSchematics( *Manager, Schematics );
	}
	// The phase is set after the grants but does not depend on them. A tier without milestones
	// leaves an empty list, grants nothing, and still reaches the phase manager.
	if( AKRGamePhaseManager* const Manager = AKRGamePhaseManager::Get( GetWorld() ) )
	{
		Manager->SetGamePhaseForTier( tier );
	}
}

void UKRCheatManager::Server_UnlockSpecificSchematic_Implementation( TSubclassOf<UKRSchematic> Schematic )
{
	AKRSchematicManager* const Manager = AKRSchematicManager::Get( GetWorld() );
	// The class is chosen by whoever calls the cheat, so KRCheats::IsConcrete has to accept it
	// first. Whether the schematic is already purchased is not asked here, unlike in
	// GrantSchematics.
	if( Manager && KRCheats::IsConcrete( Schematic ) )
	{
		Manager->GiveAccessToSchematic( Schematic, GetCharacter(), true, true );
	}
}

void UKRCheatManager::Server_ResetSchematics_Implementation()
{
	if( AKRSchematicManager* const Manager = AKRSchematicManager::Get( GetWorld() ) )
	{
		// Only milestones are named, so the cheat requests no reset for tutorial, story, prototype
		// or cheat schematics.
		Manager->ResetSchematicsOfType( ESchematicType::EST_Milestone );
	}
}

void UKRCheatManager::Server_GiveAllResearchTrees_Implementation()
{
	if( AKRResearchManager* const Manager = AKRResearchManager::Get( GetWorld() ) )
	{
		Manager->UnlockAllResearchTrees();
	}
}

void UKRCheatManager::Server_CompleteResearch_Implementation()
{
	AKRResearchManager* const Manager = AKRResearchManager::Get( this );
	// A missing manager and a manager without running research both end up as null, so the single
	// test below covers the two cases.
	const TSubclassOf<UKRSchematic> Research = Manager ? Manager->GetResearchBeingConducted() : nullptr;
	if( Research )
	{
		// Finishes the research by calling the manager's own completion function with the
		// schematic that is being researched, instead of waiting for the time to pass.
		Manager->OnResearchTimerComplete( Research );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Unlocks

void UKRCheatManager::Server_UnlockSpecificRecipe_Implementation( TSubclassOf<UKRRecipe> recipe )
{
	// The unlocks of a recipe, an emote, a tape and a scannable resource share this pattern: the
	// subsystem must exist and the class must be concrete. None of them asks whether the thing is
	// already unlocked; that is left to the subsystem.
	AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
	if( Unlocks && KRCheats::IsConcrete( recipe ) )
	{
		Unlocks->UnlockRecipe( recipe );
	}
}

void UKRCheatManager::Server_UnlockSpecificEmote_Implementation( TSubclassOf<UKREmote> emote )
{
	AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
	if( Unlocks && KRCheats::IsConcrete( emote ) )
	{
		Unlocks->UnlockEmote( emote );
	}
}

void UKRCheatManager::Server_UnlockSpecificTape_Implementation( TSubclassOf<UKRTapeData> tapeData )
{
	AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
	if( Unlocks && KRCheats::IsConcrete( tapeData ) )
	{
		Unlocks->UnlockTape( tapeData );
	}
}

void UKRCheatManager::Server_UnlockScannableResource_Implementation( TSubclassOf<UKRResourceDescriptor> resourceDescriptor )
{
	AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() );
	if( Unlocks && KRCheats::IsConcrete( resourceDescriptor ) )
	{
		FScannableResourcePair Resource;
		Resource.ResourceDescriptor = resourceDescriptor;
		// The node type is fixed, so the cheat unlocks scanning for this one kind of node. Another
		// kind of deposit of the same resource would need a pair of its own.
		Resource.ResourceNodeType = EResourceNodeType::Node;
		Unlocks->UnlockScannableResource( Resource );
	}
}

void UKRCheatManager::Server_UnlockInventorySlots_Implementation( int32 numSlots )
{
	// Zero and negative numbers are turned away, so the cheat can add slots but not take them
	// back. LimitNum is applied to what remains.
	if( AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() ); Unlocks && numSlots > 0 )
	{
		Unlocks->UnlockInventorySlots( KRCheats::LimitNum( numSlots ) );
	}
}

void UKRCheatManager::Server_UnlockArmSlots_Implementation( int32 numSlots )
{
	// Follows the same rule as the inventory slots: a positive number, passed through LimitNum.
	if( AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() ); Unlocks && numSlots > 0 )
	{
		Unlocks->UnlockArmEquipmentSlots( KRCheats::LimitNum( numSlots ) );
	}
}

void UKRCheatManager::Server_SetSAMIntensity_Implementation( int32 newSAMIntensity )
{
	if( AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() ) )
	{
		Unlocks->UnlockSAMIntensity( newSAMIntensity, true );
	}
}

void UKRCheatManager::Server_SetCentralStorageUploadSpeed_Implementation( float seconds )
{
	// NaN and infinity stop here. Zero and negative numbers are finite, so they go on to the
	// subsystem.
	if( AKRUnlockSubsystem* const Unlocks = AKRUnlockSubsystem::Get( GetWorld() ); Unlocks && AreNumbersFinite( seconds ) )
	{
		Unlocks->Cheat_SetCentralStorageUploadSpeed( seconds );
	}
}

void UKRCheatManager::Server_GiveResourceSinkCoupons_Implementation( int32 numCoupons )
{
	AKRResourceSinkSubsystem* const Sink = AKRResourceSinkSubsystem::Get( GetWorld() );
	// Adds in 64 bits so that the sum itself can't overflow. A negative number takes coupons away:
	// 100 and -30 give 70, which passes, while 100 and -150 give -50, which is refused. 2147483600
	// and 100 exceed MAX_int32 and are refused too. Without a sink the total is -1, so the range
	// test below also keeps the null pointer from being used.
	const int64 Total = Sink ? int64( Sink->GetNumCoupons() ) + numCoupons : -1;
	if( Total >= 0 && Total <= MAX_int32 )
	{
		Sink->AddResourceSinkCoupons( numCoupons, false, ECouponSource::CS_None );
	}
}

void UKRCheatManager::Server_ResetRecipes_Implementation()
{
	if( AKRRecipeManager* const Manager = AKRRecipeManager::Get( GetWorld() ) )
	{
		Manager->ResetAllRecipes();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Game phases

void UKRCheatManager::Server_SetGamePhase_Implementation( UKRGamePhase* gamePhase )
{
	AKRGamePhaseManager* const Manager = AKRGamePhaseManager::Get( GetWorld() );
	// The phase arrives as an object, not as a class. Null and destroyed objects are refused, and
	// so are templates such as a class default object, which are not real phases.
	if( Manager && IsValid( gamePhase ) && !gamePhase->IsTemplate() )
	{
		Manager->UpdateCurrentGamePhase( gamePhase );
	}
}

void UKRCheatManager::Server_SetNextGamePhase_Implementation()
{
	if( AKRGamePhaseManager* const Manager = AKRGamePhaseManager::Get( GetWorld() ) )
	{
		// The target is read before the update, so it is the one that was valid up to this call.
		// How far a repeated call gets depends on the manager having a new target by then.
		Manager->UpdateCurrentGamePhase( Manager->GetTargetGamePhase() );
	}
}

void UKRCheatManager::Server_ResetGamePhases_Implementation()
{
	if( AKRGamePhaseManager* const Manager = AKRGamePhaseManager::Get( GetWorld() ) )
	{
		Manager->ResetGamePhase();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The tutorial

void UKRCheatManager::Server_ResetHubTutorial_Implementation()
{
	if( AKRTutorialIntroManager* const Manager = AKRTutorialIntroManager::Get( GetWorld() ) )
	{
		Manager->ResetHubTutorial();
	}
}

void UKRCheatManager::Server_SkipOnboarding_Implementation()
{
	if( AKRTutorialIntroManager* const Manager = AKRTutorialIntroManager::Get( GetWorld() ) )
	{
		Manager->SkipOnboarding();
	}
}

void UKRCheatManager::Server_GoToNextOnboardingStep_Implementation()
{
	if( AKRTutorialIntroManager* const Manager = AKRTutorialIntroManager::Get( GetWorld() ) )
	{
		// Completes whatever step is current at this moment, so each call deals with one step.
		// SkipOnboarding is the way to pass over the whole onboarding.
		Manager->CompleteOnboardingStep( Manager->GetCurrentOnboardingStep() );
	}
}

void UKRCheatManager::Server_SetTradingPostLevel_Implementation( int32 inLevel )
{
	if( AKRTutorialIntroManager* const Manager = AKRTutorialIntroManager::Get( GetWorld() ) )
	{
		Manager->SetTradingPostLevel( inLevel );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Reports

void UKRCheatManager::DumpAllAvailableRecipes()
{
	// Stays empty without a manager, and the loop then prints nothing.
	TArray<TSubclassOf<UKRRecipe>> Recipes;
	if( const AKRRecipeManager* const Manager = AKRRecipeManager::Get( GetWorld() ) )
	{
		Manager->GetAllAvailableRecipes( Recipes );
	}
	for( const TSubclassOf<UKRRecipe> Recipe : Recipes )
	{
		UE_LOG( LogGame, Display, TEXT( "[%s] %s" ), *GetNameSafe( Recipe ), *UKRRecipe::GetRecipeName( Recipe ).ToString() );
	}
}

void UKRCheatManager::DumpUnlockedRecipesAndSchematics()
{
	// Both lists are collected before anything is printed, because the headings contain their
	// sizes. A missing manager shows up as a heading with (0), not as a missing section.
	TArray<TSubclassOf<UKRRecipe>> Recipes;
	if( const AKRRecipeManager* const Manager = AKRRecipeManager::Get( GetWorld() ) )
	{
		Manager->GetAllAvailableRecipes( Recipes );
	}
	TArray<TSubclassOf<UKRSchematic>> Schematics;
	if( const AKRSchematicManager* const Manager = AKRSchematicManager::Get( GetWorld() ) )
	{
		Manager->GetAllPurchasedSchematics( Schematics );
	}

	// Names the default object with its class and path, in the form "Recipe_C
	// /Game/Recipe.Default__Recipe_C", so that entries with the same display name can be told
	// apart. A null class gives "None".
	const auto GetDefaultObjectName = []( const UClass* inClass ) { return inClass ? inClass->GetDefaultObject()->GetFullName() : FString( TEXT( "None" ) ); };
	UE_LOG( LogCheatManager, Log, TEXT( "========================================== Recipes (%i) ==========================================" ), Recipes.Num() );
	for( const TSubclassOf<UKRRecipe> Recipe : Recipes )
	{
		UE_LOG( LogCheatManager, Log, TEXT( "%s '%s'" ), *UKRRecipe::GetRecipeName( Recipe ).ToString(), *GetDefaultObjectName( Recipe ) );
	}
	UE_LOG( LogCheatManager, Log, TEXT( "========================================== Schematics (%i) ==========================================" ),
		Schematics.Num() );
	for( const TSubclassOf<UKRSchematic> Schematic : Schematics )
	{
		UE_LOG( LogCheatManager, Log, TEXT( "%s '%s'" ), *UKRSchematic::GetSchematicDisplayName( Schematic ).ToString(), *GetDefaultObjectName( Schematic ) );
	}
	UE_LOG( LogCheatManager, Log, TEXT( "====================================================================================" ) );
}

// Dumps the recipe manager too, not just the schematics. Each manager writes its own part, and a
// missing one does not suppress the other.
void UKRCheatManager::DumpSchematics()
{
	if( const AKRSchematicManager* const Manager = AKRSchematicManager::Get( GetWorld() ) )
	{
		Manager->Debug_DumpStateToLog();
	}
	if( const AKRRecipeManager* const Manager = AKRRecipeManager::Get( GetWorld() ) )
	{
		Manager->Debug_DumpStateToLog();
	}
}

void UKRCheatManager::DumpGamePhases()
{
	if( const AKRGamePhaseManager* const Manager = AKRGamePhaseManager::Get( GetWorld() ) )
	{
		Manager->Debug_DumpStateToLog();
	}
}
