/*
 * Lets a player craft a recipe by hand. SetRecipe fixes the duration, and each call of Produce
 * checks space and ingredients and then lets TickProducing add to a progress that runs from 0 to
 * 1, where CraftComplete is called. RemoveIngredientsAndAwardRewards trades the ingredients for
 * the product, with authority only. Ingredients may come from the inventory and the central
 * storage together, while the product goes to the inventory.
 */
#include "Inventory/KRWorkBench.h"

#include "Character/KRCharacterPlayer.h"
#include "Debug/KRCheatManager.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "UI/KRManufacturingButton.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWorkBench )

// Without this the component would not replicate, and clients would not learn who is working at
// the bench.
UKRWorkBench::UKRWorkBench() { SetIsReplicatedByDefault( true ); }

void UKRWorkBench::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRWorkBench, mPlayerWorkingAtBench );
}

TSubclassOf<UKRItemDescriptor> UKRWorkBench::GetRecipeProducerItemDescriptor_Implementation( UObject* worldContext ) const
{
	return mRecipeProducerItemDescriptor.Get();
}

void UKRWorkBench::SetRecipe( TSubclassOf<UKRRecipe> recipe )
{
	if( !recipe )
	{
		mCurrentRecipe = nullptr;
		return;
	}
	// Crafting handles just the first product. A refused recipe leaves the previous one in place.
	if( recipe.GetDefaultObject()->GetProducts().Num() != 1 )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::SetRecipe( %s ): Number of products for a recipe must be one, multiple products are not supported." ), *GetName(),
			*recipe->GetName() );
		return;
	}

	const float Duration = UKRRecipe::GetManualManufacturingDuration( recipe );
	mCurrentRecipe = recipe;
	mRecipeRate = 1.f / Duration;
	// The bench's speed shortens the duration but does not enter the rate: 4 seconds at speed 2
	// give a duration of 2 and a rate of 0.25.
	mRecipeDuration = Duration / mManufacturingSpeed;
	// Progress made on one recipe must not count for the next.
	mCurrentManufacturingProgress = 0.f;
}

void UKRWorkBench::SetWorkBenchUser( AKRCharacterPlayer* newUser )
{
	mPlayerWorkingAtBench = newUser;
	mCurrentManufacturingProgress = 0.f;
	if( AActor* const Owner = GetOwner() )
	{
		// Asks for the new user to be sent soon instead of at the owner's next regular update.
		Owner->ForceNetUpdate();
	}
}

// A bench with its own inventory uses that one, otherwise the user's. With neither the result is
// null, which CanProduce refuses.
UKRInventoryComponent* UKRWorkBench::GetInventory() const { return mInventory ? mInventory.Get() : GetPlayerInventory(); }

UKRInventoryComponent* UKRWorkBench::GetPlayerInventory() const { return mPlayerWorkingAtBench ? mPlayerWorkingAtBench->GetInventory() : nullptr; }

AKRPlayerState* UKRWorkBench::GetUserState() const { return mPlayerWorkingAtBench ? mPlayerWorkingAtBench->GetPlayerState<AKRPlayerState>() : nullptr; }

bool UKRWorkBench::CanProduce( TSubclassOf<UKRRecipe> recipe, UKRInventoryComponent* inventory ) const
{
	if( !recipe || !inventory )
	{
		return false;
	}
	const UKRRecipe* const Recipe = recipe.GetDefaultObject();
	const TArray<FItemAmount>& Products = Recipe->GetProducts();
	// Tested while the ingredients are still in the inventory, so a slot that they would free does
	// not count as space.
	if( !Products.IsEmpty() && !inventory->HasEnoughSpaceForStack( FInventoryStack( Products[ 0 ].Amount, Products[ 0 ].ItemClass ) ) )
	{
		return false;
	}

	const AKRCentralStorageSubsystem* const CentralStorage = AKRCentralStorageSubsystem::Get( GetWorld() );
	for( const FItemAmount& Ingredient : Recipe->GetOwnIngredients() )
	{
		// An inventory counts all of its items for a null class.
		const int64 NumCarried = Ingredient.ItemClass ? inventory->GetNumItems( Ingredient.ItemClass ) : 0;
		const int64 NumStored = CentralStorage ? CentralStorage->GetNumItemsFromCentralStorage( Ingredient.ItemClass ) : 0;
		// Both sources count together: for 10 needed, 6 carried and 4 stored are enough.
		if( NumCarried + NumStored < Ingredient.Amount )
		{
			return false;
		}
	}
	return true;
}

void UKRWorkBench::Produce( float dt )
{
	// Checked on every call, so work pauses when an ingredient runs out or the space is gone. The
	// progress made so far is kept.
	if( dt > 0.f && CanProduce( mCurrentRecipe, GetInventory() ) )
	{
		TickProducing( dt );
	}
}

void UKRWorkBench::TickProducing( float dt )
{
	const AKRGameState* const TurboGameState = GCheatTurboProductionMode ? AKRGameState::Get( GetWorld() ) : nullptr;
	const float TurboMultiplier = TurboGameState ? TurboGameState->mTurboModeMultiplier : 1.f;

	// Fatigue scales the speed. With a step of 0.5, a duration of 2, a fatigue of 0.8 and no
	// turbo, the progress grows by 0.2.
	mCurrentManufacturingProgress += dt / mRecipeDuration * mCurrentFatigue * TurboMultiplier;
	if( mCurrentManufacturingProgress < 1.f || !GetInventory() )
	{
		return;
	}

	CraftComplete();
	UpdateFatigueMultiplier( false );
	// Any excess is dropped. A long step that reaches 1.6 still makes one item, and the next
	// starts from 0.
	mCurrentManufacturingProgress = 0.f;
	if( AKRPlayerState* const UserState = GetUserState() )
	{
		UserState->Client_OnRecipeConstructed( mCurrentRecipe, 1 );
	}
}

void UKRWorkBench::RemoveIngredientsAndAwardRewards( UKRInventoryComponent* inventory, TSubclassOf<UKRRecipe> recipe )
{
	// Checks again right before taking anything, so that nothing is removed unless the whole trade
	// can be made.
	if( !HasAuthority() || !CanProduce( recipe, inventory ) )
	{
		return;
	}
	const UKRRecipe* const Recipe = recipe.GetDefaultObject();
	AKRPlayerState* const UserState = GetUserState();

	AKRCentralStorageSubsystem* const CentralStorage = AKRCentralStorageSubsystem::Get( GetWorld() );
	// Without a user there is no preference to ask, and the flag is false.
	const bool TakeFromInventoryFirst = UserState && UserState->GetTakeFromInventoryBeforeCentralStorage();
	for( const FItemAmount& Ingredient : Recipe->GetOwnIngredients() )
	{
		UKRInventoryLibrary::GrabItemsFromInventoryAndCentralStorage(
			inventory, CentralStorage, TakeFromInventoryFirst, Ingredient.ItemClass, Ingredient.Amount );
	}

	if( !Recipe->GetProducts().IsEmpty() )
	{
		const FItemAmount& Product = Recipe->GetProducts()[ 0 ];
		if( AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( GetWorld() ) )
		{
			Statistics->Stat_ItemsManuallyCrafted( Product.ItemClass, UserState, Product.Amount );
		}
		inventory->AddStack( FInventoryStack( Product.Amount, Product.ItemClass ) );
	}
}

void UKRWorkBench::UpdateFatigueMultiplier( bool extraFatigue )
{
	// A count of 0 without the extra gives 1, which is full speed. A multiplier of 0.5 and a count
	// of 2 give 0.25, and an extra of 1 halves that to 0.125.
	mCurrentFatigue = FMath::Pow( mFatigueMultiplier, float( mFatigueCount ) + ( extraFatigue ? mExtraFatigue : 0.f ) );
}

void UKRWorkBench::SetupManufacturingButton( UKRManufacturingButton* button )
{
	mManufacturingButton = button;
	if( button )
	{
		button->SetHoldTime( mHoldProduceTime );
	}
}

bool UKRWorkBench::HasAuthority() const
{
	const AActor* const OuterActor = Cast<AActor>( GetOuter() );
	UE_CLOG( !OuterActor, LogGame, Warning, TEXT( "%s::HasAuthority, no outer found!" ), *GetName() );
	// A component outside any actor counts as having authority, after the warning.
	return !OuterActor || OuterActor->HasAuthority();
}
