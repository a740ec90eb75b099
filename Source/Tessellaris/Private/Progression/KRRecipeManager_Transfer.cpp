#include "Progression/KRRecipeManager.h"

#include "Engine/World.h"
#include "KRWhenReady.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"

namespace
{
	/** Returns the entries from the index on that fit into one answer; none if the index is outside the list or its replicated count. */
	TArray<TSubclassOf<UKRRecipe>> SliceRecipeList( const TArray<TSubclassOf<UKRRecipe>>& list, int32 count, int32 index )
	{
		if( !list.IsValidIndex( index ) || index >= count )
		{
			return {};
		}
		return TArray<TSubclassOf<UKRRecipe>>( list.GetData() + index, FMath::Min( list.Num() - index, AKRRecipeManager::MaxRecipesPerSlice ) );
	}

	/** Appends and returns the received recipes that the list does not hold. A class that this machine does not know arrives as null. */
	TArray<TSubclassOf<UKRRecipe>> AppendNewRecipes( TArray<TSubclassOf<UKRRecipe>>& list, const TArray<TSubclassOf<UKRRecipe>>& received )
	{
		TArray<TSubclassOf<UKRRecipe>> Added;
		for( const TSubclassOf<UKRRecipe> Recipe : received )
		{
			if( Recipe && !list.Contains( Recipe ) )
			{
				list.Add( Recipe );
				Added.Add( Recipe );
			}
		}
		return Added;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The client's side

void AKRRecipeManager::NotifyGameStateReadyOnClient()
{
	if( mNumAvailableRecipes != mAvailableRecipes.Num() )
	{
		OnRep_NumAvailableRecipes();
	}
	if( mNumAllRecipes != mAllRecipes.Num() )
	{
		OnRep_NumTotalRecipes();
	}
}

void AKRRecipeManager::OnRep_NumAvailableRecipes()
{
	// The answer finds this manager through the game state.
	UKRWhenReady::Call( this, [ this ]( AKRRecipeManager&, UKRRecipeRCO& remoteCalls )
		{ RequestNextSlice( remoteCalls, mAvailableTransfer, mAvailableRecipes.Num(), mNumAvailableRecipes ); } );
}

void AKRRecipeManager::OnRep_NumTotalRecipes()
{
	UKRWhenReady::Call(
		this, [ this ]( AKRRecipeManager&, UKRRecipeRCO& remoteCalls ) { RequestNextSlice( remoteCalls, mAllTransfer, mAllRecipes.Num(), mNumAllRecipes ); } );
}

void AKRRecipeManager::RequestNextSlice( UKRRecipeRCO& remoteCalls, FListTransfer& transfer, int32 numLocal, int32 count )
{
	if( !transfer.IsPending && !HasAuthority() && count != 0 )
	{
		transfer.IsPending = true;
		transfer.CountAtRequest = count;
		( remoteCalls.*transfer.RequestSlice )( numLocal );
	}
}

bool AKRRecipeManager::ShouldContinueTransfer( FListTransfer& transfer, int32 numLocal, int32 count, bool didAnswerAdd )
{
	transfer.IsPending = false;

	// An answer adds nothing when the server's list is shorter than its count, or holds only classes that are unknown here. Asking again would
	// get the same answer, unless the count has changed in the meantime.
	return numLocal < count && ( didAnswerAdd || count != transfer.CountAtRequest );
}

void AKRRecipeManager::ReceiveAvailableRecipes( const TArray<TSubclassOf<UKRRecipe>>& recipes )
{
	const TArray<TSubclassOf<UKRRecipe>> Added = AppendNewRecipes( mAvailableRecipes, recipes );
	for( const TSubclassOf<UKRRecipe> Recipe : Added )
	{
		mOnRecipeAvailable.Broadcast( Recipe );
	}
	if( ShouldContinueTransfer( mAvailableTransfer, mAvailableRecipes.Num(), mNumAvailableRecipes, !Added.IsEmpty() ) )
	{
		OnRep_NumAvailableRecipes();
	}
	else
	{
		PopulateAvailableBuildings();
	}
}

void AKRRecipeManager::ReceiveAllRecipes( const TArray<TSubclassOf<UKRRecipe>>& recipes )
{
	const bool DidAdd = !AppendNewRecipes( mAllRecipes, recipes ).IsEmpty();
	if( ShouldContinueTransfer( mAllTransfer, mAllRecipes.Num(), mNumAllRecipes, DidAdd ) )
	{
		OnRep_NumTotalRecipes();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The remote calls

void UKRRecipeRCO::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( UKRRecipeRCO, mForceNetField_UKRRecipeRemoteCallObject, COND_InitialOnly );
}

void UKRRecipeRCO::Server_RequestAvailableRecipeUpdate_Implementation( int32 currentIndex )
{
	if( const AKRRecipeManager* const Manager = AKRRecipeManager::Get( GetWorld() ) )
	{
		Client_RespondAvailableRecipeUpdate( SliceRecipeList( Manager->mAvailableRecipes, Manager->mNumAvailableRecipes, currentIndex ) );
	}
}

void UKRRecipeRCO::Client_RespondAvailableRecipeUpdate_Implementation( const TArray<TSubclassOf<UKRRecipe>>& recipes )
{
	if( AKRRecipeManager* const Manager = AKRRecipeManager::Get( GetWorld() ) )
	{
		Manager->ReceiveAvailableRecipes( recipes );
	}
}

void UKRRecipeRCO::Server_RequestAllRecipeUpdate_Implementation( int32 currentIndex )
{
	if( const AKRRecipeManager* const Manager = AKRRecipeManager::Get( GetWorld() ) )
	{
		Client_RespondAllRecipeUpdate( SliceRecipeList( Manager->mAllRecipes, Manager->mNumAllRecipes, currentIndex ) );
	}
}

void UKRRecipeRCO::Client_RespondAllRecipeUpdate_Implementation( const TArray<TSubclassOf<UKRRecipe>>& recipes )
{
	if( AKRRecipeManager* const Manager = AKRRecipeManager::Get( GetWorld() ) )
	{
		Manager->ReceiveAllRecipes( recipes );
	}
}
