/*
 * Defines the visibilities as sets of bits, with separate hit-test bits for a widget and its
 * children. Being constinit, they are ready before any dynamic initialisation runs.
 */
#include "Layout/Visibility.h"

constinit const EVisibility EVisibility::Visible(VisibleBit | SelfHitTestBit | ChildrenHitTestBit);
constinit const EVisibility EVisibility::Collapsed(CollapsedBit);
constinit const EVisibility EVisibility::Hidden(HiddenBit);
constinit const EVisibility EVisibility::HitTestInvisible(VisibleBit);
constinit const EVisibility EVisibility::SelfHitTestInvisible(VisibleBit | ChildrenHitTestBit);
constinit const EVisibility EVisibility::All(VisibleBit | CollapsedBit | HiddenBit | SelfHitTestBit | ChildrenHitTestBit);
