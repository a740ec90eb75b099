/*
 * Chooses which widget of a freely laid out tree gets the focus when the user navigates in a
 * direction. SetupNavigation remembers the widgets and binds their four directions to
 * DoNavigation. That method scores the visible widgets ahead of the focused one by distance and
 * alignment, and broadcasts mOnNavigateBorder if there is none.
 */
#include "UI/KRTreeNavigationHelper.h"

#include "Framework/Application/SlateApplication.h"
#include "HAL/IConsoleManager.h"
#include "UI/KRNavigationGeometry.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTreeNavigationHelper )

void AskForNavigation( const TArray<UWidget*>& widgets, UObject& helper, FName functionName )
{
	FCustomWidgetNavigationDelegate Delegate;
	Delegate.BindUFunction( &helper, functionName );
	for( UWidget* const Widget : widgets )
	{
		if( !IsValid( Widget ) )
		{
			continue;
		}
		// Next and Previous are not in this list, so they keep their rules.
		for( const EUINavigation Direction : { EUINavigation::Down, EUINavigation::Up, EUINavigation::Left, EUINavigation::Right } )
		{
			Widget->SetNavigationRuleCustomBoundary( Direction, Delegate );
		}
	}
}

void UKRTreeNavigationHelper::SetupNavigation( const TArray<UWidget*>& widgets )
{
	// A new call replaces the former nodes. They are held weakly, so a destroyed widget is skipped
	// in DoNavigation.
	mNodes.Reset();
	for( UWidget* const Widget : widgets )
	{
		mNodes.Add( Widget );
	}
	AskForNavigation( widgets, *this, TEXT( "DoNavigation" ) );
}

static float GetTreeClosenessFactor()
{
	const IConsoleVariable* const Factor = IConsoleManager::Get().FindConsoleVariable( TEXT( "UI.TreeNavigationClosenessFactor" ) );
	// Read on each navigation, so a changed console variable applies at once; 1.5 serves if it is
	// not registered.
	return Factor ? Factor->GetFloat() : 1.5f;
}

/** Returns the vector of a direction on the screen; zero for what is no direction. */
static FVector2D GetScreenDirection( EUINavigation direction )
{
	switch( direction )
	{
	case EUINavigation::Left: return FVector2D( -1.0, 0.0 );
	case EUINavigation::Right: return FVector2D( 1.0, 0.0 );
	case EUINavigation::Up: return FVector2D( 0.0, -1.0 );
	case EUINavigation::Down: return FVector2D( 0.0, 1.0 );
	default: return FVector2D::ZeroVector;
	}
}

UWidget* UKRTreeNavigationHelper::DoNavigation( EUINavigation NavigationDirection )
{
	const TSharedPtr<SWidget> Focused = FSlateApplication::IsInitialized() ? FSlateApplication::Get().GetUserFocusedWidget( 0 ) : nullptr;
	const FVector2D Direction = GetScreenDirection( NavigationDirection );
	if( !Focused || Direction.IsZero() )
	{
		return nullptr;
	}

	const FVector2D From = FScreenArea( Focused->GetPaintSpaceGeometry() ).Center;
	const float ClosenessFactor = GetTreeClosenessFactor();
	UWidget* Best = nullptr;
	float BestScore = 0.f;
	for( const TWeakObjectPtr<UWidget>& Node : mNodes )
	{
		if( !Node.IsValid() || !Node->IsVisible() )
		{
			continue;
		}
		const FVector2D Offset = FScreenArea( Node->GetPaintSpaceGeometry() ).Center - From;
		// Leaves out what lies behind or exactly beside, and the focused widget itself, whose
		// offset is zero.
		if( FVector2D::DotProduct( Offset, Direction ) <= 0.0 )
		{
			continue;
		}
		const float Distance = float( Offset.Size() );
		const float Alignment = float( FVector2D::DotProduct( Offset.GetSafeNormal(), Direction ) );
		// The lowest score wins. With a factor of 1.5, a node straight ahead at 200 scores 0.5 *
		// 200 = 100, and one at 45 degrees and 120 scores about 0.793 * 120 = 95, so the nearer
		// one is taken. A larger factor gives alignment less weight.
		const float Score = ( ClosenessFactor - Alignment ) * Distance;
		// On a tie the node that comes first in mNodes stays.
		if( !Best || Score < BestScore )
		{
			Best = Node.Get();
			BestScore = Score;
		}
	}
	if( !Best )
	{
		mOnNavigateBorder.Broadcast( NavigationDirection, Focused->GetPaintSpaceGeometry() );
	}
	return Best;
}
