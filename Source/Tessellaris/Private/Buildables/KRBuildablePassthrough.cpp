#include "Buildables/KRBuildablePassthrough.h"

#include "Buildables/KRConnectionComponent.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePassthrough )

void AKRBuildablePassthroughBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildablePassthroughBase, mSnappedBuildingThickness );
}

void AKRBuildablePassthrough::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildablePassthrough, mBottomSnappedConnection );
	DOREPLIFETIME( AKRBuildablePassthrough, mTopSnappedConnection );
}

void AKRBuildablePassthrough::SetBottomSnappedConnection( UKRConnectionComponent* connection )
{
	mBottomSnappedConnection = connection;
	FlushNetDormancy();
}

void AKRBuildablePassthrough::SetTopSnappedConnection( UKRConnectionComponent* connection )
{
	mTopSnappedConnection = connection;
	FlushNetDormancy();
}

void AKRBuildablePassthrough::OnAttachedBuildableDismantled( AKRBuildable* buildable )
{
	if( mBottomSnappedConnection && mBottomSnappedConnection->GetOwner() == buildable )
	{
		mBottomSnappedConnection = nullptr;
	}
	else if( mTopSnappedConnection && mTopSnappedConnection->GetOwner() == buildable )
	{
		mTopSnappedConnection = nullptr;
	}
	else
	{
		UE_LOG( LogGame, Warning, TEXT( "OnAttachedBuildableDismantled called from (%s) but no registered buildable was found! " ), *GetFullName() );
	}
	FlushNetDormancy();
}
