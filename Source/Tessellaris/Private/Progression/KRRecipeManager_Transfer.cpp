#include "Progression/KRRecipeManager.h"

#include "Engine/World.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "TimerManager.h"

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
	RequestNextSlice( mAvailableTransfer, mAvailableRecipes.Num(), mNumAvailableRecipes, &AKRRecipeManager::OnRep_NumAvailableRecipes );
}

void AKRRecipeManager::OnRep_NumTotalRecipes()
{
	RequestNextSlice( mAllTransfer, mAllRecipes.Num(), mNumAllRecipes, &AKRRecipeManager::OnRep_NumTotalRecipes );
}

void AKRRecipeManager::RequestNextSlice( FListTransfer& transfer, int32 numLocal, int32 count, void ( AKRRecipeManager::*retry )() )
{
	if( transfer.IsPending || HasAuthority() || count == 0 )
	{
		return;
	}
	GetWorldTimerManager().ClearTimer( transfer.RetryTimer );

	// The answer finds this manager through the game state.
	UKRRecipeRCO* const RemoteCalls = Get( GetWorld() ) ? UKRRemoteCallObject::GetOfFirstPlayer<UKRRecipeRCO>( GetWorld() ) : nullptr;
	if( !RemoteCalls )
	{
		transfer.RetryTimer = GetWorldTimerManager().SetTimerForNextTick( this, retry );
		return;
	}
	transfer.IsPending = true;
	transfer.CountAtRequest = count;
	( RemoteCalls->*transfer.RequestSlice )( numLocal );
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
