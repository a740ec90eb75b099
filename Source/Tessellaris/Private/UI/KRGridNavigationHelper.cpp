/*
 * Finds the widget to focus when the player navigates through a freely laid out grid.
 * SetupNavigation registers the cells, and DoNavigation then measures them against the focused
 * widget with GetDistances and takes the best one. With mKeepColumn set, a sideways move stores a
 * column that later vertical moves aim for, until focus changes by other means than navigation.
 */
#include "UI/KRGridNavigationHelper.h"

#include "Framework/Application/SlateApplication.h"
#include "KRBlueprintFunctionLibrary.h"
#include "UI/KRFocusableWidget.h"
#include "UI/KRNavigationGeometry.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRGridNavigationHelper )

/** Measures that differ by less than this count as equal, and a cell may overlap the pivot by as much. */
static constexpr float GridTolerance = 1.f;

void UKRGridNavigationHelper::NativeConstruct()
{
	Super::NativeConstruct();
	FSlateApplication::FOnFocusChanging& OnFocusChanging = FSlateApplication::Get().OnFocusChanging();
	// A widget can be constructed more than once, so an earlier binding is removed to avoid a
	// double one.
	OnFocusChanging.RemoveAll( this );
	OnFocusChanging.AddUObject( this, &UKRGridNavigationHelper::HandleSlateFocusChanging );
}

void UKRGridNavigationHelper::HandleSlateFocusChanging( const FFocusEvent& focusEvent, const FWeakWidgetPath& oldPath, const TSharedPtr<SWidget>& oldWidget,
	const FWidgetPath& newPath, const TSharedPtr<SWidget>& newWidget )
{
	if( focusEvent.GetCause() != EFocusCause::Navigation )
	{
		// A negative column means that none is kept, and vertical moves start from the pivot's own
		// center.
		mKeptColumn = -1.0;
	}
}

void UKRGridNavigationHelper::SetupNavigation( const TArray<UWidget*>& widgets )
{
	mCells.Reset();
	for( UWidget* const Widget : widgets )
	{
		mCells.Add( Widget );
	}
	// The method is passed by name, so this text must match DoNavigation.
	AskForNavigation( widgets, *this, TEXT( "DoNavigation" ) );
	mKeptColumn = -1.0;
}

// Returns up to three measures, the most important first and smaller being better. A negative
// first value marks a cell that does not lie in the given direction.
FVector3f UKRGridNavigationHelper::GetDistances( const FGeometry& pivot, const FGeometry& candidate, EUINavigation direction ) const
{
	const FScreenArea From( pivot );
	const FScreenArea To( candidate );
	const bool IsHorizontal = direction == EUINavigation::Left || direction == EUINavigation::Right;
	const double GapAhead = direction == EUINavigation::Left ? From.Min.X - To.Max.X
		: direction == EUINavigation::Right                  ? To.Min.X - From.Max.X
		: direction == EUINavigation::Up                     ? From.Min.Y - To.Max.Y
		: direction == EUINavigation::Down                   ? To.Min.Y - From.Max.Y
															 : 0.0;
	// Going right from an edge at 100, a cell starting at 99.5 has a gap of -0.5 and still counts,
	// while one starting at 98 has -2 and is rejected. This also rules out the pivot's own cell,
	// whose gap is minus its own size.
	if( GapAhead < -GridTolerance )
	{
		return FVector3f( -1.f, -1.f, -1.f );
	}

	const double PivotX = !IsHorizontal && mKeepColumn && mKeptColumn >= 0.0 ? mKeptColumn : From.Center.X;
	// Left squared, as it only serves for comparison.
	const float CenterDistance = float( FMath::Square( To.Center.X - PivotX ) + FMath::Square( To.Center.Y - From.Center.Y ) );
	const FVector2D Gap = UKRBlueprintFunctionLibrary::GetShortestDistance( pivot, candidate );
	const FVector2D Span = UKRBlueprintFunctionLibrary::GetLongestDistance( pivot, candidate );
	switch( IsHorizontal ? mHorizontalNavigationStyle : mVerticalNavigationStyle )
	{
	case EKRGridNavigationStyle::PreferLeastNavigationDistance: return FVector3f( float( IsHorizontal ? Gap.X : Gap.Y ), CenterDistance, 0.f );
	case EKRGridNavigationStyle::PreferLeastPerpendicularDistance:
		return FVector3f( float( IsHorizontal ? Gap.Y : Gap.X ), float( IsHorizontal ? Span.Y : Span.X ), CenterDistance );
	// With equal measures everywhere, the first focusable cell in the order of mCells wins.
	default: return FVector3f::ZeroVector;
	}
}

/** Compares the first measures that differ. */
static bool IsBetterCell( const FVector3f& distances, const FVector3f& best )
{
	for( int32 Index = 0; Index < 3; ++Index )
	{
		// With 10, 50, 0 against a best of 10.4, 80, 0, the first pair counts as equal and 50
		// beats 80. A full tie returns false, so the earlier cell stays the best.
		if( FMath::Abs( best[ Index ] - distances[ Index ] ) >= GridTolerance )
		{
			return distances[ Index ] < best[ Index ];
		}
	}
	return false;
}

UWidget* UKRGridNavigationHelper::FindNextGridWidget( const SWidget& pivot, EUINavigation direction ) const
{
	FVector3f BestDistances( MAX_flt, MAX_flt, MAX_flt );
	UWidget* Best = nullptr;
	for( const TWeakObjectPtr<UWidget>& Cell : mCells )
	{
		const TSharedPtr<SWidget> CellWidget = Cell.IsValid() ? Cell->GetCachedWidget() : nullptr;
		if( !CellWidget || !Cell->IsVisible() )
		{
			continue;
		}
		const FVector3f Distances = GetDistances( pivot.GetTickSpaceGeometry(), CellWidget->GetTickSpaceGeometry(), direction );
		if( Distances.X < 0.f || !IsBetterCell( Distances, BestDistances ) )
		{
			continue;
		}
		// The best is replaced only if the cell has something to focus, so a near cell without a
		// target cannot hide a farther one that has one.
		if( UWidget* const Target = UKRBlueprintFunctionLibrary::FindWidgetToFocus( Cell.Get(), EKRFocusReason::Navigation ) )
		{
			BestDistances = Distances;
			Best = Target;
		}
	}
	return Best;
}

UWidget* UKRGridNavigationHelper::FindNextGridWidget( const UWidget* Pivot, EUINavigation NavigationDirection ) const
{
	const TSharedPtr<SWidget> PivotWidget = Pivot ? Pivot->GetCachedWidget() : nullptr;
	return PivotWidget ? FindNextGridWidget( *PivotWidget, NavigationDirection ) : nullptr;
}

UWidget* UKRGridNavigationHelper::DoNavigation( EUINavigation NavigationDirection )
{
	const TSharedPtr<SWidget> Focused = FSlateApplication::IsInitialized() ? FSlateApplication::Get().GetUserFocusedWidget( 0 ) : nullptr;
	if( !Focused )
	{
		return nullptr;
	}
	UWidget* const Found = FindNextGridWidget( *Focused, NavigationDirection );
	if( !Found )
	{
		mOnNavigateBorder.Broadcast( NavigationDirection, Focused->GetPaintSpaceGeometry() );
	}
	else if( mKeepColumn && ( NavigationDirection == EUINavigation::Left || NavigationDirection == EUINavigation::Right ) )
	{
		// Only sideways moves set the column. After a move to a cell centered at 300, going down
		// through a wide cell centered at 200 still aims for 300 on the next step down.
		mKeptColumn = FScreenArea( Found->GetPaintSpaceGeometry() ).Center.X;
	}
	return Found;
}
