// The map of a client, which follows the representations of the server.

#include "Blueprint/WidgetBlueprintLibrary.h"
#include "Buildings.h"
#include "Components/CanvasPanel.h"
#include "GameFramework/Pawn.h"
#include "Map/KRMapFunctionLibrary.h"
#include "Map/KRMapManager.h"
#include "Map/KRMinimapCaptureActor.h"
#include "MapWidgetEvents.h"
#include "MenuFixture.h"
#include "Player/KRPlayerState.h"
#include "Representation/KRActorRepresentation.h"
#include "Representation/KRActorRepresentationManager.h"
#include "SetValue.h"
#include "UI/KRMapObjectWidget.h"
#include "UI/KRMapWidget.h"

// Opens a server and a client joined to it, so that the map under test sees replicated data.
// FSlateScope is the first base, so it is constructed before the worlds open and destroyed after
// them. The members are public because the tests of LocalMap call AddMarker.
class MapWidget : public FSlateScope, public FBuildingFixture
{
public:
	static AKRPlayerController& PlayerOf(FTestWorld& World) { return *CastChecked<AKRPlayerController>(World.GetPlayer()); }
	UKRMapWidget* FindMap() const
	{
		TArray<UUserWidget*> Found;
		// A closed map can live on until the next garbage collection, so only a constructed one
		// counts as open.
		UWidgetBlueprintLibrary::GetAllWidgetsOfClass(Client.Get(), Found, UKRMapWidget::StaticClass(), false);
		UUserWidget* const* const Open = Found.FindByPredicate([](const UUserWidget* Each) { return Each->IsConstructed(); });
		return Open ? CastChecked<UKRMapWidget>(*Open) : nullptr;
	}
	/** Returns where a representation of the client lies on the map. */
	static FVector2D GetPlace(const UKRMapWidget* Map, const UKRActorRepresentation* Representation)
	{
		const UKRMapObjectWidget* const Object = UMapWidgetEvents::FindObject(Map, Representation);
		// The anchor holds the place as a share of the panel. (-1, -1) lies off the map and means
		// that the representation has no object.
		return Object ? CastChecked<UCanvasPanelSlot>(Object->Slot)->GetAnchors().Minimum : FVector2D(-1, -1);
	}
	UKRActorRepresentation* FindRepresentation(const TCHAR* Name) const
	{
		// Names must be unique within a test, since the first match wins.
		for (UKRActorRepresentation* const Representation : AKRActorRepresentationManager::Get(Client.Get())->GetAllRepresentations())
		{
			if (Representation->GetRepresentationText().ToString() == Name)
			{
				return Representation;
			}
		}
		return nullptr;
	}
	static FMapMarker AddMarker(FTestWorld& World, const TCHAR* Name, const FVector& Location)
	{
		FMapMarker Marker, Added;
		Marker.Name = Name;
		Marker.Location = Location;
		Marker.MapMarkerType = ERepresentationType::RT_MapMarker;
		// Added is the marker as the manager hands it back, and it is this one that the tests pass
		// to RemoveMapMarker.
		AKRMapManager::Get(World.Get())->AddNewMapMarker(Marker, Added);
		return Added;
	}

	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
};

TEST_F(MapWidget, ShowsTheRepresentationsOfTheServerWhereTheyAre)
{
	// Placed before the map opens, so the map has to pick up what already exists.
	const FMapMarker Early = AddMarker(Server, TEXT("Early"), FVector(1000, 2000, 0));
	Advance(1.0);
	PlayerOf(Client).ToggleMap();
	UKRMapWidget* const Map = FindMap();
	ASSERT_TRUE(Map);
	Map->GetWidgetFromName(TEXT("Objects"))->TakeWidget()->SetCachedGeometry(FGeometry::MakeRoot(FVector2f(1000, 1000), FSlateLayoutTransform()));
	Advance(0.5);
	EXPECT_EQ(Map->GetFogOfWarTexture(), AKRMapManager::Get(Client.Get())->GetFogOfWarTexture());

	const auto GetExpectedPlace = [this](const FVector& Location)
	{ return UKRMapFunctionLibrary::GetNormalizedPosition(UKRMapFunctionLibrary::GetMinimapCaptureActor(Client.Get()), Location); };
	EXPECT_TRUE(GetPlace(Map, FindRepresentation(TEXT("Early"))).Equals(GetExpectedPlace(FVector(1000, 2000, 0)), 0.0001));

	// A player comes, walks and leaves.
	FTestWorld& Other = OpenClient(Server, TEXT("?Name=Bo"));
	Advance(1.0);
	UKRActorRepresentation* const Bo = FindRepresentation(TEXT("Bo"));
	ASSERT_TRUE(Bo && Map->GetMapActors().Contains(Bo));
	const FVector2D Before = GetPlace(Map, Bo);
	PlayerOf(Other).GetPawn()->AddMovementInput(FVector(1, 0, 0));
	for (int32 Step = 0; Step < 20; ++Step)
	{
		// Movement input is used up by the tick, so it has to be given again in each step.
		PlayerOf(Other).GetPawn()->AddMovementInput(FVector(1, 0, 0));
		Advance(0.1);
	}
	// Lets the pawn come to rest and the client catch up; otherwise the places compared below
	// could still be moving.
	Advance(2.0);
	EXPECT_GT(GetPlace(Map, Bo).X, Before.X);
	EXPECT_TRUE(GetPlace(Map, Bo).Equals(GetExpectedPlace(Bo->GetActorLocation()), 0.0001));

	// A filter hides the objects of a type, and a highlight tints its object.
	AKRActorRepresentationManager* const Manager = AKRActorRepresentationManager::Get(Client.Get());
	UKRMapObjectWidget* const Object = UMapWidgetEvents::FindObject(Map, FindRepresentation(TEXT("Early")));
	Manager->SetMapRepresentationTypeFilter(PlayerOf(Client).GetPawn(), ERepresentationType::RT_MapMarker, false);
	// Filtering makes the object transparent but keeps it, so it can still be highlighted.
	EXPECT_FALSE(Object->mFilteredVisibility);
	EXPECT_EQ(Object->GetRenderOpacity(), 0.f);
	Object->SetHighlighted(true);
	Advance(0.5);
	EXPECT_EQ(Object->GetColorAndOpacity(), PlayerOf(Client).GetPlayerState<AKRPlayerState>()->GetPingColor());

	AKRMapManager::Get(Server.Get())->RemoveMapMarker(Early);
	Advance(1.0);
	EXPECT_FALSE(FindRepresentation(TEXT("Early")));
	// No object may be left over for a representation that the map no longer follows, such as the
	// removed marker.
	for (const UWidget* Child : CastChecked<UPanelWidget>(Map->GetWidgetFromName(TEXT("Objects")))->GetAllChildren())
	{
		EXPECT_TRUE(Map->GetMapActors().Contains(CastChecked<UKRMapObjectWidget>(Child)->mActorRepresentation));
	}

	PlayerOf(Client).ToggleMap();
	EXPECT_FALSE(FindMap());
	AddMarker(Server, TEXT("Late"), FVector::ZeroVector);
	Advance(0.5);
	EXPECT_FALSE(Map->GetMapActors().Contains(FindRepresentation(TEXT("Late")))) << "A closed map follows nothing.";
}

// Tests the map in a single world, where markers are added and removed without a client in
// between.
class LocalMap : public FMenuFixture
{};

TEST_F(LocalMap, ForgetsWhatHasLeftItWhileItWasClosed)
{
	const FMapMarker Gone = MapWidget::AddMarker(World, TEXT("Gone"), FVector(1000, 0, 0));
	MapWidget::AddMarker(World, TEXT("Hidden"), FVector(2000, 0, 0));
	UKRMapWidget* const Map = Show<UKRMapWidget>(LoadClass<UKRMapWidget>(nullptr, TEXT("/Game/UI/Map.Map_C")));
	// Joins the names of the markers in the order of their objects and checks that the map follows
	// every representation shown. Other types are checked but not named.
	const auto GetMarkers = [Map]
	{
		FString Names;
		for (const UWidget* Child : CastChecked<UPanelWidget>(Map->GetWidgetFromName(TEXT("Objects")))->GetAllChildren())
		{
			const UKRActorRepresentation* const Representation = CastChecked<UKRMapObjectWidget>(Child)->mActorRepresentation;
			EXPECT_TRUE(Map->GetMapActors().Contains(Representation));
			Names += Representation->GetRepresentationType() == ERepresentationType::RT_MapMarker
				? Representation->GetRepresentationText().ToString() + TEXT(" ")
				: FString();
		}
		return Names;
	};
	EXPECT_EQ(GetMarkers(), TEXT("Gone Hidden "));

	Map->RemoveFromParent();
	AKRMapManager::Get(World.Get())->RemoveMapMarker(Gone);
	for (UKRActorRepresentation* const Representation : AKRActorRepresentationManager::Get(World.Get())->GetAllRepresentations())
	{
		if (Representation->GetRepresentationText().ToString() == TEXT("Hidden"))
		{
			// Written straight into the field, so the map has to read the flag when it opens
			// again.
			SetValue<bool>(Representation, TEXT("mShouldShowOnMap"), false);
		}
	}
	MapWidget::AddMarker(World, TEXT("Late"), FVector(3000, 0, 0));
	Map->AddToViewport();
	// Gone was removed, Hidden lost its flag and Late was added, all while the map was closed.
	EXPECT_EQ(GetMarkers(), TEXT("Late "));
}

TEST_F(LocalMap, IsCentredOnThePlayerOnceItIsLaidOut)
{
	// Derives a class from the map whose OnMapCentered writes to the log.
	UKRMapWidget* const Map = Show<UKRMapWidget>(MakeContentClass(TEXT("LoggingMap"), LoadClass<UKRMapWidget>(nullptr, TEXT("/Game/UI/Map.Map_C")),
		{ { TEXT("OnMapCentered"), TEXT("/Script/TestMenus.MenuLog:OnMapCentered") } }));
	Advance(0.3);
	// Without a size the panel has no centre to aim at, so nothing may be logged yet.
	EXPECT_EQ(UMenuLog::Take(), TEXT(""));
	Place(Map->GetWidgetFromName(TEXT("Objects")), FVector2f::ZeroVector, FVector2f(1000, 1000));
	Advance(0.3);
	// From here on, this variable hides the fixture's function of the same name.
	const FVector2D Place = UKRMapFunctionLibrary::GetNormalizedPosition(
		UKRMapFunctionLibrary::GetMinimapCaptureActor(World.Get()), Player->GetPawn()->GetActorLocation());
	// A single entry is expected: the map is centred once and not again in each frame of the 0.3
	// seconds.
	EXPECT_EQ(UMenuLog::Take(), FString::Printf(TEXT("%.3f,%.3f "), Place.X, Place.Y));
}
