#include "Player/KRPlayerState.h"

#include "Narrative/KRMessage.h"
#include "Net/UnrealNetwork.h"
#include "Resources/KRCategory.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRSchematic.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRPlayerState)

AKRPlayerState::AKRPlayerState()
{
	mShoppingListComponent = CreateDefaultSubobject<UKRShoppingListComponent>( TEXT( "ShoppingListComponent" ) );
	mShoppingListComponent->SetNetAddressable();
}

void AKRPlayerState::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRPlayerState, mPlayerColorData );
	DOREPLIFETIME( AKRPlayerState, mPlayerRules );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mNewRecipes, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mPlayedMessages, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mPlayerSpecificSchematics, COND_OwnerOnly );
	DOREPLIFETIME( AKRPlayerState, mSlotNum );
	DOREPLIFETIME( AKRPlayerState, mCustomColorData );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mBuildableSubCategoryDefaultMatDesc, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mMaterialSubCategoryDefaultMatDesc, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerState, mTakeFromInventoryBeforeCentralStorage, COND_InitialOnly );
}

void AKRPlayerState::ClientInitialize( AController* controller )
{
	Super::ClientInitialize( controller );
	mShoppingListComponent->SetupPendingShoppingListObjects();
}

void AKRPlayerState::CopyProperties( APlayerState* playerState )
{
	Super::CopyProperties( playerState );
	if( AKRPlayerState* const Target = Cast<AKRPlayerState>( playerState ) )
	{
		Target->mTakeFromInventoryBeforeCentralStorage = mTakeFromInventoryBeforeCentralStorage;
		Target->mNewRecipes = mNewRecipes;
		Target->mPlayedMessages = mPlayedMessages;
		Target->mPlayerSpecificSchematics = mPlayerSpecificSchematics;
		Target->mShoppingListComponent->CopyShoppingListComponent( mShoppingListComponent );
	}
}

void AKRPlayerState::SetTakeFromInventoryBeforeCentralStorage( bool takeFromInventoryBeforeCentralStorage )
{
	mTakeFromInventoryBeforeCentralStorage = takeFromInventoryBeforeCentralStorage;
	if( !HasAuthority() )
	{
		Server_SetTakeFromInventoryBeforeCentralStorage( takeFromInventoryBeforeCentralStorage );
	}
}

void AKRPlayerState::Server_SetTakeFromInventoryBeforeCentralStorage_Implementation( bool takeFromInventoryBeforeCentralStorage )
{
	mTakeFromInventoryBeforeCentralStorage = takeFromInventoryBeforeCentralStorage;
}

void AKRPlayerState::Client_OnRecipeConstructed_Implementation( TSubclassOf<UKRRecipe> recipe, int32 numConstructed )
{
	mShoppingListComponent->RemoveAmountFromShoppingList( recipe.Get(), numConstructed );
}

void AKRPlayerState::SetPlayerColorData( const FPlayerColorData& newColorData )
{
	mPlayerColorData = newColorData;
	OnRep_PlayerColorData();
}

void AKRPlayerState::OnRep_PlayerColorData() { mOnColorDataUpdated.Broadcast( this ); }
