#include "DamageTypes/KRDamageOverTime.h"

#include "DamageTypes/KRDamageType.h"
#include "GameFramework/Pawn.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDamageOverTime )

UKRDamageOverTime::UKRDamageOverTime() { mActorFilter.Add( APawn::StaticClass() ); }

float UKRDamageOverTime::GetDamageInterval( TSubclassOf<UKRDamageOverTime> dotClass ) { return dotClass ? dotClass.GetDefaultObject()->mDamageInterval : -1.f; }

TArray<UKRDamageType*> UKRDamageOverTime::GetDamageTypes( TSubclassOf<UKRDamageOverTime> dotClass )
{
	TArray<UKRDamageType*> DamageTypes;
	if( dotClass )
	{
		DamageTypes.Append( dotClass.GetDefaultObject()->mDamageTypes );
	}
	return DamageTypes;
}

bool UKRDamageOverTime::ShouldBeAppliedToActor( TSubclassOf<UKRDamageOverTime> dotClass, AActor* actor )
{
	return dotClass && dotClass.GetDefaultObject()->ShouldBeAppliedToActor( actor );
}

bool UKRDamageOverTime::ShouldBeAppliedToActor( const AActor* actor ) const
{
	return IsValid( actor )
		&& ( mActorFilter.IsEmpty() || mActorFilter.ContainsByPredicate( [ actor ]( const UClass* allowed ) { return allowed && actor->IsA( allowed ); } ) );
}

bool UKRDamageOverTime::IsGas() const
{
	return mDamageTypes.ContainsByPredicate( []( const UKRDamageType* type ) { return type && ( type->mIsGasPointType || type->mIsGasRadialType ); } );
}
