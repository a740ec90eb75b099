/*
 * Takes a vehicle out of the world, with the effects that show its building and dissolving and the
 * items that it gives back. Dismantle clears the inventories on the server and then multicasts, so
 * that each machine plays the dissolve and ends in OnDismantleEffectFinished. The refund is only
 * computed here, and has to be read before Dismantle empties the inventories. mIsDismantled is the
 * shared guard: it stops a second dismantling, and it keeps FellOutOfWorld from dropping items
 * that have been refunded.
 */
#include "WheeledVehicles/KRVehicle.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/PrimitiveComponent.h"
#include "Engine/World.h"
#include "Factory/KRBuildEffectSettings.h"
#include "Factory/KRMaterialEffect_Build.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRLogCategories.h"
#include "Kismet/GameplayStatics.h"
#include "LandscapeProxy.h"
#include "Progression/KRRecipe.h"
#include "Rendering/KROutlineComponent.h"

// --- Effects ---

UKRMaterialEffect_Build& AKRVehicle::CreateEffect( const TSoftClassPtr<UKRMaterialEffect_Build>& effectClass, float speed )
{
	// The vehicle tracks a single effect, so a running one is stopped before its pointer is
	// overwritten. The new effect is not registered here: the callers first bind mOnEnded and set
	// their data, and then call RegisterComponent.
	if( IsValid( mActiveBuildEffect ) )
	{
		mActiveBuildEffect->Stop();
	}
	UClass* const Class = effectClass.LoadSynchronous();
	checkf( Class, TEXT( "The effect %s of %s is no build effect class." ), *effectClass.ToString(), *GetName() );
	mActiveBuildEffect = NewObject<UKRMaterialEffect_Build>( this, Class );
	mActiveBuildEffect->SetSpeed( speed );
	return *mActiveBuildEffect;
}

void AKRVehicle::ExecuteBuildEffect()
{
	const TSoftClassPtr<UKRMaterialEffect_Build>& EffectClass = GetDefault<UKRBuildEffectSettings>()->mDefaultBuildEffect;
	// Without a configured effect the vehicle simply appears. This test also keeps the checkf in
	// CreateEffect from firing.
	if( !EffectClass.LoadSynchronous() )
	{
		return;
	}
	UKRMaterialEffect_Build& Effect = CreateEffect( EffectClass, 300.f );
	Effect.SetInstigator( mBuildEffectInstigator );
	if( mBuiltWithRecipe )
	{
		Effect.SetCost( UKRRecipe::GetIngredients( mBuiltWithRecipe ) );
	}
	Effect.mTransform = GetActorTransform();
	// The delegate and the flag are set before the registration, so that an effect which ends
	// early still finds its listener and OnBuildEffectFinished has the last word on the flag.
	Effect.mOnEnded.AddUObject( this, &AKRVehicle::OnBuildEffectFinished );
	mIsPlayingBuildEffect = true;
	Effect.RegisterComponent();
}

void AKRVehicle::OnBuildEffectFinished()
{
	mIsPlayingBuildEffect = false;
	mBuildEffectInstigator = nullptr;
}

void AKRVehicle::PlayDismantleEffects()
{
	const TSoftClassPtr<UKRMaterialEffect_Build>& EffectClass = GetDefault<UKRBuildEffectSettings>()->mDefaultDismantleEffect;
	// Without an effect nothing would ever report an end, so the final step is called directly and
	// the vehicle goes at once.
	if( !EffectClass.LoadSynchronous() )
	{
		OnDismantleEffectFinished();
		return;
	}
	// The dissolving vehicle is still drawn but must no longer push or block anything.
	DisableCollisionAndPhysics();
	UKRMaterialEffect_Build& Effect = CreateEffect( EffectClass, 1200.f );
	// NetMulticast_Dismantle turns the vehicle off before it calls this method, and the dissolve
	// needs a visible actor.
	SetActorHiddenInGame( false );
	Effect.mOnEnded.AddUObject( this, &AKRVehicle::OnDismantleEffectFinished );
	// This is an upper bound of two seconds for the server's actor, in case the effect does not
	// report its end.
	SetLifeSpan( 2.f );
	Effect.RegisterComponent();
}

// Ends the dismantling, either as the listener of the effect or straight from
// PlayDismantleEffects. In the second case collision and physics are still on, which is why they
// are switched off here too.
void AKRVehicle::OnDismantleEffectFinished()
{
	mActiveBuildEffect = nullptr;
	SetActorHiddenInGame( true );
	DisableCollisionAndPhysics();
	DestroyVehicle();
}

// Physics has to stop together with collision, because a body that still simulates without
// collision would fall through the ground. The components are set one by one, as the actor's flag
// does not end their simulation.
void AKRVehicle::DisableCollisionAndPhysics()
{
	SetActorEnableCollision( false );
	for( UPrimitiveComponent* const Primitive : TInlineComponentArray<UPrimitiveComponent*>( this ) )
	{
		Primitive->SetSimulatePhysics( false );
		Primitive->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	}
}

// --- Dismantling ---

void AKRVehicle::GetDismantleDisqualifiers_Implementation(
	TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleDisqualifiers, const TArray<AActor*>& allSelectedActors ) const
{
	// Only a driver counts here. A vehicle on autopilot has a controller but no driver, and may be
	// dismantled; Dismantle then removes the controller through DriverLeave.
	if( mDriver )
	{
		out_dismantleDisqualifiers.Add( UKRDDVehicleHasDriver::StaticClass() );
	}
}

void AKRVehicle::Dismantle_Implementation()
{
	if( mIsDismantled )
	{
		return;
	}
	if( HasAuthority() && ( mDriver || Controller ) )
	{
		// The vehicle dissolves for a while, and must not drive on. Players cannot dismantle one that has a driver, but a console command can.
		DriverLeave( false );
	}
	// This is set before the multicast and before the inventories are emptied, so that a repeated
	// call returns at the top.
	mIsDismantled = true;

	// The items have been refunded, and must not be taken a second time while the vehicle dissolves.
	if( HasAuthority() )
	{
		for( UKRInventoryComponent* const Inventory : TInlineComponentArray<UKRInventoryComponent*>( this ) )
		{
			Inventory->Empty();
			Inventory->SetLocked( true );
		}
	}
	// The vehicle may still be outlined for the player who looked at it, and the highlight should
	// not stay on while it dissolves. Execute_ is used so that a Blueprint override of the
	// interface method runs as well.
	const APlayerController* const FirstPlayer = UGameplayStatics::GetPlayerController( this, 0 );
	if( AKRCharacterPlayer* const Character = FirstPlayer ? Cast<AKRCharacterPlayer>( FirstPlayer->AcknowledgedPawn ) : nullptr )
	{
		Execute_StopIsLookedAtForDismantle( this, Character );
	}
	NetMulticast_Dismantle();
}

void AKRVehicle::NetMulticast_Dismantle_Implementation()
{
	// Dismantle has set the flag only where it was called, so the other machines learn of it here.
	mIsDismantled = true;
	TurnOffAndDestroy();
	PlayDismantleEffects();
}

void AKRVehicle::StartIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter )
{
	if( byCharacter && byCharacter->GetOutline() )
	{
		byCharacter->GetOutline()->ShowOutline( this, EOutlineColor::OC_DISMANTLE, true, false );
	}
	// The flag follows the call even when there is no character or outline to draw with.
	mIsLookedAtForDismantle = true;
}

void AKRVehicle::StopIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter )
{
	if( byCharacter && byCharacter->GetOutline() )
	{
		byCharacter->GetOutline()->HideOutline( this );
	}
	mIsLookedAtForDismantle = false;
}

// --- The refund ---

void AKRVehicle::GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const
{
	// Stored items belong to the player and come back in either mode. What the vehicle itself has
	// cost is added only if building has a cost, since otherwise nothing was paid for it.
	GetDismantleInventoryReturns( out_refund );
	if( !noBuildCostEnabled )
	{
		GetDismantleRefundReturns( out_refund );
		GetDismantleBlueprintReturns( out_refund );
		out_refund.Append( FFactoryCustomizationData::GetCustomizationRefunds( GetWorld(), mCustomizationData ) );
	}
	UKRInventoryLibrary::ConsolidateInventoryItems( out_refund );
}

void AKRVehicle::GetDismantleRefundReturns( TArray<FInventoryStack>& out_returns ) const
{
	// A vehicle without a recipe yields an empty list. The conditional makes a temporary array,
	// which the range-based loop keeps alive until it ends.
	for( const FItemAmount& Ingredient : mBuiltWithRecipe ? UKRRecipe::GetIngredients( mBuiltWithRecipe ) : TArray<FItemAmount>() )
	{
		if( Ingredient.Amount > 0 )
		{
			UKRInventoryLibrary::MergeInventoryItem( out_returns, FInventoryStack( Ingredient.Amount, Ingredient.ItemClass ) );
		}
	}
}

// Copies the stacks of the vehicle's inventory components, fuel included, and leaves the
// inventories as they are. Fluids and gases are left out, since only solid items can be handed
// over, so they are lost with the vehicle.
void AKRVehicle::GetDismantleInventoryReturns( TArray<FInventoryStack>& out_returns ) const
{
	TArray<UKRInventoryComponent*> Inventories;
	GetComponents( Inventories );
	for( const UKRInventoryComponent* const Inventory : Inventories )
	{
		TArray<FInventoryStack> Stacks;
		Inventory->GetInventoryStacks( Stacks );
		for( const FInventoryStack& Stack : Stacks )
		{
			if( Stack.Item.IsValid() && UKRItemDescriptor::GetForm( Stack.Item.ItemClass ) == EResourceForm::RF_SOLID )
			{
				UKRInventoryLibrary::MergeInventoryItem( out_returns, Stack );
			}
		}
	}
}

FVector AKRVehicle::GetRefundSpawnLocationAndArea_Implementation( const FVector& aimHitLocation, float& out_radius ) const
{
	FVector Center, Extent;
	// Only colliding components are measured, so the radius is meaningful only before
	// DisableCollisionAndPhysics has run. The shorter half side is taken to keep the circle within
	// the footprint: half extents of 400 by 200 give a radius of 200.
	GetActorBounds( true, Center, Extent, false );
	out_radius = float( FMath::Min( Extent.X, Extent.Y ) );
	return GetActorLocation();
}

static void AppendStacksAsAmounts( const TArray<FInventoryStack>& stacks, TArray<FItemAmount>& out_amounts )
{
	for( const FInventoryStack& Stack : stacks )
	{
		out_amounts.Emplace( Stack.Item.ItemClass, Stack.NumItems );
	}
}

// Reports the recipe's ingredients only, without the customization and Blueprint parts that the
// full refund adds.
void AKRVehicle::Stat_Cost( TArray<FItemAmount>& out_amounts ) const
{
	TArray<FInventoryStack> Stacks;
	GetDismantleRefundReturns( Stacks );
	AppendStacksAsAmounts( Stacks, out_amounts );
}

void AKRVehicle::Stat_StockInventory( TArray<FItemAmount>& out_amounts ) const
{
	TArray<FInventoryStack> Stacks;
	GetDismantleInventoryReturns( Stacks );
	AppendStacksAsAmounts( Stacks, out_amounts );
}

// --- Below the world ---

bool AKRVehicle::FindLandscapeAbove( const FVector& start, double distance, FVector& out_ground ) const
{
	TArray<FHitResult> Hits;
	// A multi trace is needed because a rock or a building may lie between the vehicle and the
	// landscape. The hits come nearest first, so the predicate finds the lowest landscape above
	// the start.
	GetWorld()->LineTraceMultiByObjectType( Hits, start, start + FVector( 0.0, 0.0, distance ), FCollisionObjectQueryParams::AllStaticObjects,
		FCollisionQueryParams( SCENE_QUERY_STAT( FindLandscapeAbove ), false, this ) );
	const FHitResult* const Ground = Hits.FindByPredicate( []( const FHitResult& hit ) { return Cast<ALandscapeProxy>( hit.GetActor() ) != nullptr; } );
	if( Ground )
	{
		// Written only on success. FellOutOfWorld passes the same variable as start and as result,
		// which works because the start is no longer read at this point.
		out_ground = Ground->ImpactPoint;
	}
	return Ground != nullptr;
}

void AKRVehicle::FellOutOfWorld( const UDamageType& damageType )
{
	TArray<FInventoryStack> Items;
	// Clients must not create a crate, and a dismantled vehicle has given its items back already.
	// In both cases the list stays empty and only the base class acts.
	if( HasAuthority() && !mIsDismantled )
	{
		GetDismantleInventoryReturns( Items );
	}
	if( !Items.IsEmpty() )
	{
		// In world units, which makes 10 km upwards.
		constexpr double MaxDepth = 1000000.0;
		FVector Place = GetActorLocation();
		if( !FindLandscapeAbove( Place, MaxDepth, Place ) )
		{
			// With no landscape overhead, as beside the edge of the map, the crate goes to a
			// player start, where it can be reached.
			Place = GetWorld()->GetAuthGameMode()->FindPlayerStart( nullptr )->GetActorLocation();
		}
		UE_LOG( LogGame, Display, TEXT( "%s has fallen out of the world. Its items lie in a crate at %s" ), *GetName(), *Place.ToCompactString() );
		FDismantleHelpers::DropRefundOnGroundNoActor( GetWorld(), Place, this, Items );
	}
	// The base class comes last, because it removes the actor whose location and inventories are
	// read above.
	Super::FellOutOfWorld( damageType );
}
