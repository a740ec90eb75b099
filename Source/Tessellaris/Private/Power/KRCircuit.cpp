#include "Power/KRCircuit.h"

#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCircuit )

void UKRCircuit::MarkAsChanged()
{
	mHasChanged = true;
	UE_LOG( LogCircuit, Log, TEXT( "%s::MarkAsChanged, circuit '%i' marked as changed." ), *GetName(), mCircuitID );
}
