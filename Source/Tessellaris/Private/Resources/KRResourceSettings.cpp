/*
 * Looks up resource settings: stack sizes, the deposit table and the default item mesh. The
 * deposit functions return a table entry together with its index, and the index is what tells a
 * real match from a fallback.
 */
#include "Resources/KRResourceSettings.h"

#include "Engine/StaticMesh.h"
#include "Resources/KRResourceDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResourceSettings )

int32 UKRResourceSettings::GetStackSizeFromEnum( EStackSize stackSize ) const
{
	const int32* const StackSize = mStackSizes.Find( stackSize );
	// A size without an entry gives INDEX_NONE, which callers must not use as a count.
	return StackSize ? *StackSize : INDEX_NONE;
}

FResourceDepositPackage UKRResourceSettings::GetRandomResourceDepositData( int32& out_resourceDepositPackageIdx, bool canBeRadioActive )
{
	const TArray<FResourceDepositPackage>& Table = GetDefault<UKRResourceSettings>()->mResourceDepositTable;
	float Total = 0.f;
	for( const FResourceDepositPackage& Package : Table )
	{
		Total += Package.DropChance;
	}
	// Drop chances are weights and need not add up to 1. With chances of 1, 3 and 6 the total is
	// 10, and a random value of 0.35 gives a roll of 3.5. The running sum is 1 and then 4, so the
	// second entry is chosen.
	const float Roll = Total * FMath::FRand();

	// A roll past the end falls on the last entry that qualifies.
	int32 Chosen = INDEX_NONE;
	float Sum = 0.f;
	for( int32 Index = 0; Index < Table.Num(); ++Index )
	{
		// Only the class itself knows whether it radiates.
		const TSubclassOf<UKRResourceDescriptor> Resource = canBeRadioActive ? nullptr : Table[ Index ].ResourceClass.LoadSynchronous();
		// The class is null when radioactive deposits are allowed, which saves loading it, and
		// also when loading fails. Either way the entry stays in the draw.
		if( Resource && UKRItemDescriptor::GetRadioactiveDecay( Resource ) > 0.f )
		{
			if( Chosen != INDEX_NONE )
			{
				break;
			}
			continue;
		}
		Chosen = Index;
		Sum += Table[ Index ].DropChance;
		if( Sum >= Roll )
		{
			break;
		}
	}
	out_resourceDepositPackageIdx = Chosen;
	// With an empty table the index is INDEX_NONE and the package is a default one.
	return Chosen != INDEX_NONE ? Table[ Chosen ] : FResourceDepositPackage();
}

FResourceDepositPackage UKRResourceSettings::GetResourceDepositDataFromClass(
	TSubclassOf<UKRResourceDescriptor> desiredResourceClass, int32& out_resourceDepositPackageIdx, UObject* worldContext )
{
	const TArray<FResourceDepositPackage>& Table = GetDefault<UKRResourceSettings>()->mResourceDepositTable;
	out_resourceDepositPackageIdx = Table.IndexOfByPredicate( [ Desired = desiredResourceClass.Get() ]( const FResourceDepositPackage& package )
		{ return TSubclassOf<UKRResourceDescriptor>( package.ResourceClass.Get() ).Get() == Desired; } );
	// An unknown class yields the first entry while the index stays INDEX_NONE, so callers that
	// need an exact match must test the index.
	return Table.IsEmpty() ? FResourceDepositPackage() : Table[ FMath::Max( out_resourceDepositPackageIdx, 0 ) ];
}

void UKRResourceSettings::LoadDepositResources()
{
	// Emptying the list first keeps a second call from adding the same classes again.
	mLoadedDepositResources.Reset();
	for( const FResourceDepositPackage& Package : mResourceDepositTable )
	{
		mLoadedDepositResources.Add( Package.ResourceClass.LoadSynchronous() );
	}
}

UStaticMesh* UKRResourceSettings::GetDefaultItemMesh() const { return mDefaultItemMesh.LoadSynchronous(); }
