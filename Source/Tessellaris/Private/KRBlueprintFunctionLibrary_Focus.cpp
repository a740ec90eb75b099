/*
 * Finds the widget that should take the keyboard focus, reports what is around the current focus,
 * compares widget positions on the screen, and passes key events on to Slate. The focus queries
 * share one walk: the widget focused by Slate user 0 is traced back to its window, the user
 * widgets on that path are collected from the inside out, and a condition picks the first that
 * fits. The position searches share one candidate filter and measure gaps between screen areas
 * separately for each axis. Nothing is stored here between calls, so each answer reflects the
 * state of Slate at that moment.
 */
#include "KRBlueprintFunctionLibrary.h"

#include "Components/PanelWidget.h"
#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/GameViewportClient.h"
#include "Engine/LocalPlayer.h"
#include "Framework/Application/SlateApplication.h"
#include "KRGameInstance.h"
#include "Slate/SObjectWidget.h"
#include "UI/KRFocusedWidgets.h"
#include "UI/KRNavigationGeometry.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFocusableWidget )

// Searches depth first and returns the first widget that can take the focus, or null. A widget's
// own answer through the interface comes first, then the widget itself, then its content. A named
// widget goes through the same steps, so it may pass the focus on again.
UWidget* UKRBlueprintFunctionLibrary::FindWidgetToFocus( UWidget* Widget, EKRFocusReason FocusReason )
{
	// The null test also ends the recursion for empty user widgets and for an interface that names
	// nothing. An invisible widget ends it too, so nothing inside it is found even if a child is
	// focusable.
	if( !Widget || !Widget->IsVisible() )
	{
		return nullptr;
	}
	if( Widget->GetClass()->ImplementsInterface( UKRFocusableWidget::StaticClass() ) )
	{
		UWidget* const Named = IKRFocusableWidget::Execute_GetWidgetToFocus( Widget, FocusReason );
		// A widget that names itself must not be searched again here, as that would recurse
		// without end.
		UWidget* const Found = Named != Widget ? FindWidgetToFocus( Named, FocusReason ) : nullptr;
		// Naming null refuses the focus for the whole widget, content included. A named widget
		// with a target settles the search. If the widget names itself, or a widget without a
		// target, the default search below goes on.
		if( !Named || Found )
		{
			return Found;
		}
	}
	// IsVisible is false for a widget without a Slate widget, so the check at the top is what
	// allows this dereference.
	if( Widget->GetCachedWidget()->SupportsKeyboardFocus() )
	{
		return Widget;
	}
	// A panel that takes the focus itself was returned above, so children are tried only for the
	// others. Their order in the panel decides which one wins.
	if( const UPanelWidget* const Panel = Cast<UPanelWidget>( Widget ) )
	{
		for( UWidget* const Child : Panel->GetAllChildren() )
		{
			if( UWidget* const Found = FindWidgetToFocus( Child, FocusReason ) )
			{
				return Found;
			}
		}
		return nullptr;
	}
	// A user widget is no panel; its content hangs below the root of its widget tree.
	const UUserWidget* const UserWidget = Cast<UUserWidget>( Widget );
	return UserWidget ? FindWidgetToFocus( UserWidget->GetRootWidget(), FocusReason ) : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// What has the focus

static TSharedPtr<SWidget> FindFocusedWidget() { return FSlateApplication::IsInitialized() ? FSlateApplication::Get().GetUserFocusedWidget( 0 ) : nullptr; }

// Returns null for a Slate widget that wraps no user widget. SWidget offers no checked cast, so
// the type name guards the static cast: a name may be added here only if its class derives from
// SObjectWidget.
UUserWidget* GetUserWidgetOf( const TSharedRef<SWidget>& widget )
{
	// A row of a list view wraps a user widget too.
	const bool IsUserWidget = widget->GetType() == TEXT( "SObjectWidget" ) || widget->GetType() == TEXT( "ObjectTableRowT" );
	return IsUserWidget ? StaticCastSharedRef<SObjectWidget>( widget )->GetWidgetObject() : nullptr;
}

// The result runs from the innermost user widget to the outermost, and the functions that return
// the first match depend on this order. It is empty if nothing has the focus.
TArray<UUserWidget*> FindFocusedUserWidgets()
{
	TArray<UUserWidget*> Found;
	FWidgetPath Path;
	const TSharedPtr<SWidget> Focused = FindFocusedWidget();
	// Focused is only set while Slate is initialized, so it has to be tested before
	// FSlateApplication::Get is called.
	if( !Focused || !FSlateApplication::Get().FindPathToWidget( Focused.ToSharedRef(), Path ) )
	{
		return Found;
	}
	// A widget path starts at the window and ends at the focused widget, so it is read backwards.
	for( int32 Index = Path.Widgets.Num() - 1; Index >= 0; --Index )
	{
		if( UUserWidget* const Widget = GetUserWidgetOf( Path.Widgets[ Index ].Widget ) )
		{
			Found.Add( Widget );
		}
	}
	return Found;
}

// Without a focus the result is a default geometry, whose size is zero.
FGeometry UKRBlueprintFunctionLibrary::GetFocusedWidgetGeometry()
{
	const TSharedPtr<SWidget> Focused = FindFocusedWidget();
	return Focused ? Focused->GetTickSpaceGeometry() : FGeometry();
}

/** Returns the first user widget around the focus for which the condition holds, or null. */
static UUserWidget* FindFocusedUserWidget( TFunctionRef<bool( const UUserWidget& )> condition )
{
	// The list holds no null entries, so each can be dereferenced.
	for( UUserWidget* const Widget : FindFocusedUserWidgets() )
	{
		if( condition( *Widget ) )
		{
			return Widget;
		}
	}
	return nullptr;
}

UUserWidget* UKRBlueprintFunctionLibrary::GetFocusedUserWidget()
{
	return FindFocusedUserWidget( []( const UUserWidget& widget ) { return true; } );
}

// Subclasses match too. A null class matches nothing.
UUserWidget* UKRBlueprintFunctionLibrary::GetFirstFocusedUserWidgetOfClass( TSubclassOf<UUserWidget> widgetClass )
{
	return FindFocusedUserWidget( [ widgetClass ]( const UUserWidget& widget ) { return widgetClass && widget.IsA( widgetClass ); } );
}

// The nearest widget to the focus wins, whatever the order of the classes, because each widget is
// tested against all classes before the next one outward. Null classes are ignored.
UUserWidget* UKRBlueprintFunctionLibrary::GetFirstFocusedUserWidgetOfAnyClass( const TArray<TSubclassOf<UUserWidget>>& widgetClasses )
{
	return FindFocusedUserWidget( [ &widgetClasses ]( const UUserWidget& widget )
		{ return widgetClasses.ContainsByPredicate( [ &widget ]( TSubclassOf<UUserWidget> Class ) { return Class && widget.IsA( Class ); } ); } );
}

// The test asks the class, so it also finds interfaces that were added in a blueprint, which a
// native cast would miss.
UUserWidget* UKRBlueprintFunctionLibrary::GetFirstFocusedUserWidgetOfInterface( TSubclassOf<UInterface> widgetInterface )
{
	return FindFocusedUserWidget(
		[ widgetInterface ]( const UUserWidget& widget ) { return widgetInterface && widget.GetClass()->ImplementsInterface( widgetInterface ); } );
}

// Asks about the cursor of this player's own Slate user. Without a player, a Slate user or a built
// widget the answer is false.
bool UKRBlueprintFunctionLibrary::IsWidgetUnderCursor( const ULocalPlayer* localPlayer, const UUserWidget* widget )
{
	const TSharedPtr<const FSlateUser> User = localPlayer ? localPlayer->GetSlateUser() : nullptr;
	const TSharedPtr<SWidget> SlateWidget = widget ? widget->GetCachedWidget() : nullptr;
	return User && SlateWidget && User->IsWidgetUnderCursor( SlateWidget );
}

// ---------------------------------------------------------------------------------------------------------------------
// Distances

namespace
{
	// Gap between two ranges on one axis, in either order, and 0 if they touch or overlap. From
	// 0..10 to 15..20 it is 15 - 10 = 5.
	double GetGap( double fromMin, double fromMax, double toMin, double toMax )
	{
		return toMin > fromMax ? toMin - fromMax : fromMin > toMax ? fromMin - toMax : 0.0;
	}

	// Longest span between an edge of one range and the opposite edge of the other. From 0..10 to
	// 15..20 it is 20 - 0 = 20. If one range lies inside the other, both directions compete: from
	// 0..10 to 2..5, Forward is 5 and Backward is 8, so the result is 8.
	double GetFarDistance( double fromMin, double fromMax, double toMin, double toMax )
	{
		const double Forward = toMax - fromMin;
		const double Backward = fromMax - toMin;
		if( toMin > fromMin )
		{
			return fromMax > toMax ? FMath::Max( Forward, Backward ) : Forward;
		}
		return toMax > fromMax ? FMath::Max( Forward, Backward ) : Backward;
	}

	/** Distances that differ by less than this count as equal. */
	constexpr double DistanceTolerance = 0.0001;
}

// X and Y are separate gaps, so an axis on which the areas overlap gives 0. The length of the
// vector is the distance between the nearest edges or corners.
FVector2D UKRBlueprintFunctionLibrary::GetShortestDistance( const FGeometry& fromGeometry, const FGeometry& toGeometry )
{
	const FScreenArea From( fromGeometry );
	const FScreenArea To( toGeometry );
	return FVector2D( GetGap( From.Min.X, From.Max.X, To.Min.X, To.Max.X ), GetGap( From.Min.Y, From.Max.Y, To.Min.Y, To.Max.Y ) );
}

FVector2D UKRBlueprintFunctionLibrary::GetLongestDistance( const FGeometry& fromGeometry, const FGeometry& toGeometry )
{
	const FScreenArea From( fromGeometry );
	const FScreenArea To( toGeometry );
	return FVector2D( GetFarDistance( From.Min.X, From.Max.X, To.Min.X, To.Max.X ), GetFarDistance( From.Min.Y, From.Max.Y, To.Min.Y, To.Max.Y ) );
}

/** Returns whether a search for a widget near a geometry considers this one. */
static bool IsCandidate( const UWidget* widget, bool onlyVisible, bool onlyFocusable )
{
	// Null entries are rejected whatever the flags say, so the searches may dereference each
	// candidate. A widget that was never built in Slate cannot count as focusable.
	const TSharedPtr<SWidget> SlateWidget = widget ? widget->GetCachedWidget() : nullptr;
	return widget && ( !onlyVisible || widget->IsVisible() ) && ( !onlyFocusable || ( SlateWidget && SlateWidget->SupportsKeyboardFocus() ) );
}

// Ranks by the gap between the areas first and by the distance between the centers second. The
// second step matters for areas that overlap the geometry, as they all have a gap of 0. On a full
// tie the earlier entry stays.
UWidget* UKRBlueprintFunctionLibrary::FindClosestWidget( const FGeometry& geometry, const TArray<UWidget*>& widgets, bool bOnlyVisible, bool bOnlyFocusable )
{
	const FVector2D Center = FScreenArea( geometry ).Center;
	UWidget* Best = nullptr;
	float BestDistance = TNumericLimits<float>::Max();
	double BestCenterDistance = 0.0;
	for( UWidget* const Widget : widgets )
	{
		if( !IsCandidate( Widget, bOnlyVisible, bOnlyFocusable ) )
		{
			continue;
		}
		const float Distance = float( GetShortestDistance( geometry, Widget->GetCachedGeometry() ).SizeSquared() );
		const double CenterDistance = FVector2D::DistSquared( FScreenArea( Widget->GetCachedGeometry() ).Center, Center );
		// The first candidate gets in here, because BestDistance starts at the largest float.
		// BestCenterDistance is therefore set before it is compared.
		const bool IsCloser = BestDistance > Distance;
		if( IsCloser || ( FMath::Abs( double( Distance ) - BestDistance ) < DistanceTolerance && CenterDistance < BestCenterDistance ) )
		{
			Best = Widget;
			// A tie keeps the smaller gap, so that a row of near ties cannot drift away from it.
			// After squared gaps of 0 and 0.00008, a third of 0.00016 is still compared with 0 and
			// fails.
			BestDistance = IsCloser ? Distance : BestDistance;
			BestCenterDistance = CenterDistance;
		}
	}
	return Best;
}

// Considers visible children only, but does not ask whether they can take the focus.
UWidget* UKRBlueprintFunctionLibrary::FindClosestChild( const FGeometry& geometry, const UPanelWidget* parentWidget )
{
	return parentWidget ? FindClosestWidget( geometry, parentWidget->GetAllChildren(), true, false ) : nullptr;
}

// Prefers the smallest horizontal gap, then the greatest vertical reach, which leads to the far
// end of the same column. For a geometry at Y 0..10 and widgets at 20..30 and 80..90 in its
// column, the reaches are 30 and 90, so the second wins.
UWidget* UKRBlueprintFunctionLibrary::FindOppositeWidgetY( const FGeometry& geometry, const TArray<UWidget*>& widgets, bool bOnlyVisible, bool bOnlyFocusable )
{
	UWidget* Best = nullptr;
	float BestX = TNumericLimits<float>::Max();
	double BestY = 0.0;
	for( UWidget* const Widget : widgets )
	{
		if( !IsCandidate( Widget, bOnlyVisible, bOnlyFocusable ) )
		{
			continue;
		}
		const float X = float( GetShortestDistance( geometry, Widget->GetCachedGeometry() ).X );
		const double Y = GetLongestDistance( geometry, Widget->GetCachedGeometry() ).Y;
		if( BestX > X || ( FMath::Abs( double( X ) - BestX ) < DistanceTolerance && Y > BestY ) )
		{
			Best = Widget;
			BestX = X;
			BestY = Y;
		}
	}
	return Best;
}

// ---------------------------------------------------------------------------------------------------------------------
// Keys

void UKRBlueprintFunctionLibrary::SimulateKeyDownEvent( const FKeyEvent& keyEvent )
{
	// Processes without a Slate application, such as dedicated servers, drop the event.
	if( FSlateApplication::IsInitialized() )
	{
		FSlateApplication::Get().ProcessKeyDownEvent( keyEvent );
	}
}

// Neither function sends the other's event, so a complete key press takes one call of each.
void UKRBlueprintFunctionLibrary::SimulateKeyUpEvent( const FKeyEvent& keyEvent )
{
	if( FSlateApplication::IsInitialized() )
	{
		FSlateApplication::Get().ProcessKeyUpEvent( keyEvent );
	}
}

// Reads the state from the game viewport, and returns false if the context leads to no game world
// or no viewport.
bool UKRBlueprintFunctionLibrary::GetKeyState( const UObject* WorldContextObject, FKey Key )
{
	const UWorld* const World = GEngine->GetWorldFromContextObject( WorldContextObject, EGetWorldErrorMode::LogAndReturnNull );
	const UGameInstance* const GameInstance = World && World->IsGameWorld() ? World->GetGameInstance() : nullptr;
	const UGameViewportClient* const ViewportClient = GameInstance ? GameInstance->GetGameViewportClient() : nullptr;
	return ViewportClient && ViewportClient->Viewport && ViewportClient->Viewport->KeyState( Key );
}

// Does nothing if the game instance is of another class. The listeners run before this returns.
void UKRBlueprintFunctionLibrary::NotifyKeyHintsChanged( const UObject* WorldContextObject )
{
	const UWorld* const World = WorldContextObject ? WorldContextObject->GetWorld() : nullptr;
	if( UKRGameInstance* const GameInstance = World ? World->GetGameInstance<UKRGameInstance>() : nullptr )
	{
		GameInstance->mOnKeyHintsChanged.Broadcast();
	}
}
