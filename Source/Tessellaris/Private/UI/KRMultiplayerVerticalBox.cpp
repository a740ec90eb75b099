/*
 * Sorts a multiplayer list in place: entries with mIsPlayingBrassmeadows first, then those online,
 * then by title regardless of case. Widgets that are no entries go last.
 */
#include "UI/KRMultiplayerVerticalBox.h"

#include "Components/VerticalBoxSlot.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMultiplayerVerticalBox )

/** Returns whether an entry comes before another one. Null stands for a child that is no entry. */
static bool IsSortedBefore( const UKRWidgetMultiplayer* a, const UKRWidgetMultiplayer* b )
{
	if( !a || !b )
	{
		return a && !b;
	}
	if( a->mIsPlayingBrassmeadows != b->mIsPlayingBrassmeadows )
	{
		return a->mIsPlayingBrassmeadows;
	}
	if( a->mIsOnline != b->mIsOnline )
	{
		return a->mIsOnline;
	}
	return FCString::Stricmp( *a->mTitle, *b->mTitle ) < 0;
}

void UKRMultiplayerVerticalBox::Sort()
{
	if( !IsValid( this ) || !MyVerticalBox )
	{
		return;
	}
	TArray<UWidget*> Children = GetAllChildren();
	// StableSort dereferences the pointers, so null has to go first.
	Children.Remove( nullptr );
	Children.StableSort(
		[]( const UWidget& a, const UWidget& b ) { return IsSortedBefore( Cast<UKRWidgetMultiplayer>( &a ), Cast<UKRWidgetMultiplayer>( &b ) ); } );

	for( int32 Index = 0; Index < Children.Num(); ++Index )
	{
		UWidget* const Child = Children[ Index ];
		if( const TSharedPtr<SWidget> ChildWidget = Child->GetCachedWidget() )
		{
			// Taking a child out and adding it again puts it at the end, so the box is in order
			// after the last round.
			MyVerticalBox->RemoveSlot( ChildWidget.ToSharedRef() );
		}
		// Slots keep their positions and only change children. If Y sorts before X, the slots X,
		// null, Y become Y, X and empty.
		UVerticalBoxSlot* const ChildSlot = CastChecked<UVerticalBoxSlot>( Slots[ Index ] );
		ChildSlot->Content = Child;
		Child->Slot = ChildSlot;
		ChildSlot->BuildSlot( MyVerticalBox.ToSharedRef() );
	}
	for( int32 Index = Children.Num(); Index < Slots.Num(); ++Index )
	{
		Slots[ Index ]->Content = nullptr;
	}
}
