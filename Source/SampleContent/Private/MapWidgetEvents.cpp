/*
 * Keeps the widgets on the map in step with the actor representations. Each object is a child of
 * the map's canvas and holds its representation, and that pointer is how the add, update and
 * remove events find it again; there is no separate index. Position, filter and highlight are
 * applied directly to the object's widget.
 */
#include "MapWidgetEvents.h"

#include "Components/CanvasPanel.h"
#include "Components/TextBlock.h"
#include "GameUIEvents.h"
#include "Player/KRPlayerController.h"
#include "Representation/KRActorRepresentation.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"
#include "UI/KRMapObjectWidget.h"
#include "UI/KRMapWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( MapWidgetEvents )

void UMapWidgetEvents::ToggleMap( AKRPlayerController* controller )
{
	const AKRHUD* const HUD = controller->GetHUD<AKRHUD>();
	if( UKRGameUI* const GameUI = HUD ? HUD->GetGameUI() : nullptr )
	{
		UGameUIEvents::ToggleInteractWidget( GameUI, LoadClass<UKRInteractWidget>( nullptr, TEXT( "/Game/UI/MapWindow.MapWindow_C" ) ), nullptr );
	}
}

// The canvas is found by its name in the widget's design. If it is renamed or of another type,
// this gives null, and no objects are added or found.
static UCanvasPanel* FindMapCanvas( const UKRMapWidget& map ) { return Cast<UCanvasPanel>( map.GetWidgetFromName( TEXT( "Objects" ) ) ); }

UKRMapObjectWidget* UMapWidgetEvents::FindObject( const UKRMapWidget* map, const UKRActorRepresentation* actorRepresentation )
{
	const UCanvasPanel* const Canvas = FindMapCanvas( *map );
	for( UWidget* const Child : Canvas ? Canvas->GetAllChildren() : TArray<UWidget*>() )
	{
		UKRMapObjectWidget* const Object = Cast<UKRMapObjectWidget>( Child );
		if( Object && Object->mActorRepresentation == actorRepresentation )
		{
			return Object;
		}
	}
	return nullptr;
}

void UMapWidgetEvents::AddObject( UKRMapWidget* map, UKRActorRepresentation* actorRepresentation, bool addedAfterMapOpened )
{
	UCanvasPanel* const Canvas = FindMapCanvas( *map );
	// An object that is already on the map is not added twice, since FindObject would only ever
	// return the first of the two.
	if( !Canvas || FindObject( map, actorRepresentation ) )
	{
		return;
	}
	UClass* const ObjectClass = LoadClass<UKRMapObjectWidget>( nullptr, TEXT( "/Game/UI/MapObject.MapObject_C" ) );
	if( UKRMapObjectWidget* const Object = CreateWidget<UKRMapObjectWidget>( map, ObjectClass ) )
	{
		// These are filled in before AddChild, which can construct the widget at once, so that its
		// construction already finds them.
		Object->mActorRepresentation = actorRepresentation;
		Object->mMapWidget = map;
		Object->mAddedAfterMapOpened = addedAfterMapOpened;
		Canvas->AddChild( Object );
	}
}

void UMapWidgetEvents::RemoveObject( UKRMapWidget* map, UKRActorRepresentation* actorRepresentation )
{
	if( UKRMapObjectWidget* const Object = FindObject( map, actorRepresentation ) )
	{
		Object->RemoveFromParent();
	}
}

void UMapWidgetEvents::UpdateObject( UKRMapWidget* map, UKRActorRepresentation* actorRepresentation )
{
	if( UKRMapObjectWidget* const Object = FindObject( map, actorRepresentation ) )
	{
		ShowObject( Object );
	}
}

void UMapWidgetEvents::MoveObject( UKRMapObjectWidget* object, FVector2D normalizedLocation )
{
	if( UCanvasPanelSlot* const Slot = Cast<UCanvasPanelSlot>( object->Slot ) )
	{
		// Anchors are fractions of the canvas: ( 0.5, 0.25 ) lies at half its width and a quarter
		// of its height, so the object keeps its place when the map changes size.
		Slot->SetAnchors( FAnchors( float( normalizedLocation.X ), float( normalizedLocation.Y ) ) );
	}
}

void UMapWidgetEvents::ShowObject( UKRMapObjectWidget* object )
{
	if( UTextBlock* const Label = Cast<UTextBlock>( object->GetWidgetFromName( TEXT( "Label" ) ) ) )
	{
		Label->SetText( object->mActorRepresentation->GetRepresentationText() );
		Label->SetColorAndOpacity( object->mActorRepresentation->GetRepresentationColor() );
	}
	// Applies the filter state stored in the object again, so that an update does not show what
	// was filtered out.
	FilterObject( object, object->mFilteredVisibility );
}

void UMapWidgetEvents::FilterObject( UKRMapObjectWidget* object, bool visible )
{
	// A collapsed widget is not ticked, so it would not move.
	object->SetRenderOpacity( visible ? 1.f : 0.f );
}

void UMapWidgetEvents::HighlightObject( UKRMapObjectWidget* object, bool highlighted, bool isHighlightedByLocalPlayer, FLinearColor color )
{
	// The colour is multiplied with the widget's own, so white restores its normal look. Who set
	// the highlight makes no difference here.
	object->SetColorAndOpacity( highlighted ? color : FLinearColor::White );
}
