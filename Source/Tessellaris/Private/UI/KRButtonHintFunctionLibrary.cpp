/*
 * Sorts key hints into one group for each combo key, in order of first appearance; hints without a
 * combo key share a group, and groups already in out_Groups are extended.
 */
#include "UI/KRButtonHintFunctionLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRButtonHintFunctionLibrary )

void UKRButtonHintFunctionLibrary::GroupAndSortKeyHints( const TArray<FKRKeyHint>& KeyHints, TArray<FKRKeyHintGroup>& out_Groups )
{
	for( const FKRKeyHint& Hint : KeyHints )
	{
		FKRKeyHintGroup* Group = out_Groups.FindByPredicate(
			[ &Hint ]( const FKRKeyHintGroup& each ) { return each.GroupKey.GetFName() == Hint.ComboKey.GetFName(); } );
		if( !Group )
		{
			Group = &out_Groups.AddDefaulted_GetRef();
			Group->GroupKey = Hint.ComboKey;
		}
		Group->KeyHints.Add( Hint );
	}
}
