/*
 * Selects what the gun builds or paints, and tells the menus what is available, active and how
 * much it costs. GotoBuildState() and GotoPaintState() run on the client and are repeated on the
 * server, each side switching its own state and setting the recipe there. For a blueprint the
 * recipe is not enough, so its name travels ahead of the recipe and each side looks up its own
 * descriptor. Colour slots follow the same path, but end in the player state or the game state,
 * depending on the slot.
 */
#include "Equipment/KRBuildGun.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSettings.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Equipment/KRBuildGunPaint.h"
#include "GameFramework/Controller.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRBlueprintHologram.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerState.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Tessellaris.h"
#include "TimerManager.h"

// Recognises a blueprint recipe by the hologram class of its product, subclasses included. A
// product that is not a build descriptor becomes null in the first assignment and gives false.
static bool IsPlacedWithBlueprintHologram( TSubclassOf<UKRRecipe> recipe )
{
	const TSubclassOf<UKRBuildDescriptor> Descriptor = UKRRecipe::GetDescriptorForRecipe( recipe ).Get();
	const UClass* const HologramClass = Descriptor ? UKRBuildDescriptor::GetHologramClass( Descriptor ).Get() : nullptr;
	return HologramClass && HologramClass->IsChildOf( AKRBlueprintHologram::StaticClass() );
}

// --- Choosing what to build or paint ---

void AKRBuildGun::GotoBuildState( TSubclassOf<UKRRecipe> recipe )
{
	UE_LOG( LogBuildGun, Log, TEXT( "(%s) %s::GotoBuildState, recipe is '%s'." ), NetModeToString( GetNetMode() ), *GetName(),
		recipe ? *recipe->GetName() : TEXT( "none" ) );
	// A null recipe leaves the gun in the state it is in, and the server is not asked.
	if( !recipe )
	{
		UE_LOG( LogBuildGun, Warning, TEXT( "(%s) %s::GotoBuildState failed cause recipe was null." ), NetModeToString( GetNetMode() ), *GetName() );
		return;
	}

	GotoStateInternal( EBuildGunState::BGS_BUILD );
	SetMenuStateSection( EMenuStateSection::MSS_BUILD, true );

	UKRBuildGunStateBuild* const BuildState = GetBuildState();
	if( BuildState && IsPlacedWithBlueprintHologram( recipe ) )
	{
		// Has to come before both the request to the server and SetActiveRecipe(), so that each
		// side knows which blueprint is meant when the recipe becomes active.
		TakeActiveBlueprint( *BuildState );
	}
	if( !HasAuthority() )
	{
		Server_GotoBuildState( recipe );
	}
	if( BuildState )
	{
		BuildState->SetActiveRecipe( recipe );
	}
}

void AKRBuildGun::Server_GotoBuildState_Implementation( TSubclassOf<UKRRecipe> recipe ) { GotoBuildState( recipe ); }

// Brings the subsystem and the build state to the same blueprint. If a client has chosen "Bridge",
// it sends that name and stores its own descriptor. The server finds "Bridge" in its list and
// keeps it in this player's build state; when the recipe arrives, it comes through here again,
// copies that descriptor to the subsystem and reads it back.
void AKRBuildGun::TakeActiveBlueprint( UKRBuildGunStateBuild& buildState )
{
	AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	if( !Blueprints )
	{
		return;
	}

	// The server's subsystem has one descriptor for all players, so this player's own choice comes first.
	if( HasAuthority() )
	{
		Blueprints->SetActiveBlueprintHologramDescriptor( buildState.GetActiveBlueprintDescriptor() );
	}
	// Without an active descriptor the build state is left as it is.
	if( UKRBlueprintDescriptor* const Descriptor = Blueprints->GetActiveBlueprintDescriptor() )
	{
		if( !HasAuthority() )
		{
			Server_SetDesiredBlueprint( Descriptor->GetItemNameFromInstanceAsString() );
		}
		buildState.SetActiveBlueprintDescriptor( Descriptor );
	}
}

void AKRBuildGun::SetDesiredBlueprint( const FString& blueprintName )
{
	// Names must match in case too: "Bridge" does not find "bridge".
	const auto HasName = [ &blueprintName ]( const UKRBlueprintDescriptor* descriptor )
	{ return descriptor && descriptor->GetItemNameFromInstanceAsString().Equals( blueprintName, ESearchCase::CaseSensitive ); };

	const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	const TObjectPtr<UKRBlueprintDescriptor>* const Found = Blueprints ? Blueprints->GetAllBlueprintDescriptors().FindByPredicate( HasName ) : nullptr;
	if( !Found )
	{
		UE_LOG( LogBuildGun, Warning, TEXT( "Failed to resolve blueprint desc with name: %s" ), *blueprintName );
	}

	if( UKRBuildGunStateBuild* const BuildState = GetBuildState() )
	{
		// An unknown name clears the choice, so that the build state does not go on with the
		// blueprint that was chosen before.
		Found ? BuildState->SetActiveBlueprintDescriptor( *Found ) : BuildState->ClearActiveBlueprintDescriptor();
	}
}

void AKRBuildGun::Server_SetDesiredBlueprint_Implementation( const FString& blueprintName ) { SetDesiredBlueprint( blueprintName ); }

void AKRBuildGun::GotoPaintState( TSubclassOf<UKRCustomizationRecipe> customizationRecipe, bool clearCache )
{
	if( !HasAuthority() )
	{
		Server_GotoPaintState( customizationRecipe );
	}
	GotoStateInternal( EBuildGunState::BGS_PAINT );

	UKRBuildGunStatePaint* const PaintState = GetPaintState();
	if( PaintState && clearCache )
	{
		// Cleared before SetActiveRecipe(), so that clearing cannot undo the new choice.
		PaintState->ClearAllCustomizations();
	}
	SetMenuStateSection( EMenuStateSection::MSS_CUSTOMIZE, true );
	if( PaintState )
	{
		PaintState->SetActiveRecipe( customizationRecipe );
	}
}

void AKRBuildGun::Server_GotoPaintState_Implementation( TSubclassOf<UKRCustomizationRecipe> customizationRecipe ) { GotoPaintState( customizationRecipe ); }

void AKRBuildGun::TryBuildSample()
{
	// The gun can be asked for a sample before it has an instigator, whose view the trace needs.
	// The call then repeats itself each tick until there is one, and ends if the gun is destroyed
	// first.
	if( !GetInstigator() )
	{
		if( GetWorld() && IsValid( this ) )
		{
			GetWorldTimerManager().SetTimerForNextTick( this, &AKRBuildGun::TryBuildSample );
		}
		return;
	}

	// The trace should hit buildings and not the proxy around them. A building in a blueprint
	// still leads to the proxy when it is sampled.
	SetAllowRayBlueprintProxyHit( false );
	// The state samples from mHitResult, so it must be fresh before the press is passed on.
	TraceForBuildingSample( GetInstigator(), mHitResult );
	OnBuildSamplePressed();
}

// --- What is active ---

bool AKRBuildGun::CompareActiveRecipeTo( TSubclassOf<UKRRecipe> recipe ) const
{
	const UKRBuildGunStateBuild* const BuildState = Cast<UKRBuildGunStateBuild>( mCurrentState );
	// Compares products and not recipes, so two recipes for the same building both match. A null
	// recipe matches a build state that has no descriptor.
	return BuildState && BuildState->GetDescriptor() == ( recipe ? UKRRecipe::GetDescriptorForRecipe( recipe ) : nullptr );
}

bool AKRBuildGun::CompareActiveCustomizationRecipeTo( TSubclassOf<UKRCustomizationRecipe> customizationRecipe ) const
{
	const UKRBuildGunStatePaint* const PaintState = Cast<UKRBuildGunStatePaint>( mCurrentState );
	// Here the recipe itself is compared, and null matches a paint state without one.
	return PaintState && PaintState->GetActiveRecipe() == customizationRecipe;
}

bool AKRBuildGun::IsBlueprintDescriptorActive( UKRBlueprintDescriptor* descriptor ) const
{
	const UKRBuildGunStateBuild* const BuildState = Cast<UKRBuildGunStateBuild>( mCurrentState );
	const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	// The subsystem's descriptor is not proof enough, as it says nothing about this gun. The gun
	// must also be in its build state with a blueprint recipe.
	return BuildState && BuildState->IsBlueprintRecipeActive() && Blueprints && Blueprints->GetActiveBlueprintDescriptor() == descriptor;
}

// --- What the build menu shows ---

void AKRBuildGun::GetAvailableRecipes(
	TArray<TSubclassOf<UKRRecipe>>& out_recipes, TArray<TSubclassOf<UKRCustomizationRecipe>>& out_customizationRecipes ) const
{
	const AKRRecipeManager* const RecipeManager = AKRRecipeManager::Get( GetWorld() );
	if( !RecipeManager )
	{
		UE_LOG(
			LogBuildGun, Warning, TEXT( "(%s) %s::GetAvailableRecipes could not access a valid game state." ), NetModeToString( GetNetMode() ), *GetName() );
		return;
	}

	RecipeManager->GetAvailableRecipesForProducer( GetClass(), out_recipes );
	// Runs backwards because RemoveAt() shifts the entries behind the index, which have been
	// visited by then. The customizations therefore come out in reverse: from wall, red, floor,
	// blue the recipes keep wall, floor and the customizations get blue, red.
	for( int32 Index = out_recipes.Num() - 1; Index >= 0; --Index )
	{
		const TSubclassOf<UKRRecipe> Recipe = out_recipes[ Index ];
		check( Recipe );
		// The conversion gives null unless the class derives from the customization recipe, so
		// this line both tests and casts.
		if( const TSubclassOf<UKRCustomizationRecipe> Customization = Recipe.Get() )
		{
			out_customizationRecipes.Add( Customization );
			out_recipes.RemoveAt( Index );
		}
		else if( const TArray<FItemAmount> Products = UKRRecipe::GetProducts( Recipe ); Products.Num() != 1 || Products[ 0 ].Amount != 1 )
		{
			// A menu entry has to stand for exactly one building. A recipe that yields two of a
			// product, or two different products, is left out, as is one without products, which
			// is logged with an amount of 0.
			UE_LOG( LogBuildGun, Warning, TEXT( "(%s) %s::GetAvailableRecipes skipped '%s' as product quantity (%i) != 1 or number of producs (%i) != 1." ),
				NetModeToString( GetNetMode() ), *GetName(), *Recipe.GetDefaultObject()->GetDisplayName().ToString(),
				Products.IsEmpty() ? 0 : Products[ 0 ].Amount, Products.Num() );
			out_recipes.RemoveAt( Index );
		}
	}
}

TArray<FItemAmount> AKRBuildGun::GetCostForRecipe( TSubclassOf<UKRRecipe> recipe ) const
{
	TArray<FItemAmount> Cost;
	if( !recipe )
	{
		UE_LOG(
			LogBuildGun, Warning, TEXT( "(%s) %s::GetCostForRecipe could not evaluate the cost for nullptr." ), NetModeToString( GetNetMode() ), *GetName() );
		return Cost;
	}

	FHologramHelpers::AddToCost( Cost, recipe.GetDefaultObject()->GetOwnIngredients() );
	// The material is a recipe with ingredients of its own, which are added on top of those of the
	// building. A recipe without a material costs just its own.
	if( const TSubclassOf<UKRCustomizationRecipe> Material = UKRRecipe::GetMaterialCustomizationRecipe( recipe ) )
	{
		FHologramHelpers::AddToCost( Cost, Material.GetDefaultObject()->GetOwnIngredients() );
	}
	return Cost;
}

UKRInventoryComponent* AKRBuildGun::GetInventory() const
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	// Null tells callers that nobody holds the gun, and IsBuildingFree() relies on being able to
	// test for that.
	return Character ? Character->GetInventory() : nullptr;
}

TSubclassOf<UKRItemDescriptor> AKRBuildGun::GetRecipeProducerItemDescriptor_Implementation( UObject* worldContext ) const
{
	return mBuildGunEquipmentDescriptor.Get();
}

// --- Colour slots ---

void AKRBuildGun::SetCustomizationDataForSlot( uint8 slotIndex, FFactoryCustomizationColorSlot slotData )
{
	if( !HasAuthority() )
	{
		Server_SetCustomizationDataForSlot( slotIndex, slotData );
	}

	// The player's own slot goes to the player state, on the client at once and on the server when
	// the request arrives. Any other slot is changed on the server alone, so a client does nothing
	// further for it after sending the request.
	if( slotIndex == PlayerColorSlot )
	{
		const AController* const Controller = GetInstigatorController();
		if( AKRPlayerState* const PlayerState = Controller ? Controller->GetPlayerState<AKRPlayerState>() : nullptr )
		{
			PlayerState->SetPlayerCustomizationSlotData( slotData );
		}
	}
	else if( AKRGameState* const GameState = HasAuthority() ? GetWorld()->GetGameState<AKRGameState>() : nullptr )
	{
		// No client owns the game state, so only the server can make this call.
		GameState->Server_SetBuildingColorDataForSlot( slotIndex, slotData );
	}
}

void AKRBuildGun::Server_SetCustomizationDataForSlot_Implementation( uint8 slotIndex, FFactoryCustomizationColorSlot slotData )
{
	SetCustomizationDataForSlot( slotIndex, slotData );
}
