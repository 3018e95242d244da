/**
 * Builds the pool of names from which a material without one draws at random. Plain words and
 * two-word phrases are joined into one list, in which a repeated entry simply has two chances.
 * Each block of text is trimmed before it is split at white space, since the line breaks around it
 * would otherwise yield empty names.
 */
const words = (text: string) => text.trim().split(/\s+/);

/**
 * Together with the phrases, these make the 473 distinct names that the test of the default names
 * counts on, so adding or dropping a word changes its numbers.
 */
const SINGLE = words(`
  Aberdeen Acacia Ada Adelaide Agate Alder Alma Almond Alpine Amalfi Amelia Andes Anise Antwerp Apricot
  Arbor Arctic Arden Aria Arles Ash Aspen Aster Athens Atlas Auburn Aurora Autumn Avalon Azalea Azure Bali
  Balsam Bamboo Basalt Basil Bay Beech Bergen Berry Birch Bliss Bloom Blossom Bluebell Blush Bologna
  Bordeaux Boulder Bramble Breeze Briar Bristol Brook Bruges Cactus Cadiz Cairo Calm Camellia Canyon Capri
  Cardiff Carmen Cascade Cedar Celeste Chalk Cherry Chestnut Cinder Citrus Clara Clay Cliff Cloud Clover
  Cobalt Comet Como Coral Cordoba Corfu Cove Creek Crest Crocus Cypress Dahlia Daisy Daphne Dawn Delight
  Delta Denver Desert Dew Dover Dream Drift Dublin Dune Dusk Ebony Echo Eclipse Elba Elm Eloise Ember Emil
  Equinox Esme Everest Fable Fennel Fig Fiji Finch Fjord Flax Flint Flora Florence Fog Forest Freya Frost
  Galway Garnet Geneva Genoa Ghent Ginger Glacier Glade Glee Glen Glow Granada Granite Grove Hanoi Harmony
  Harvest Havana Hazel Heath Heather Hemlock Heron Holly Honey Hope Horizon Hugo Ibiza Ida Indigo Iris Isla
  Ivory Ivy Jade Jaipur Jasmine Jasper Joy Juniper Juno Kelp Kestrel Kyoto Lagoon Larch Lark Laurel Lava
  Lavender Leaf Leon Lichen Lily Lima Linden Lisbon Lotus Lucca Luna Lyon Madeira Magnolia Malta Mango Maple
  Marigold Marina Marsh Meadow Mellow Mesa Milan Mimosa Mint Mirage Mirth Mist Monsoon Moss Mulberry Myrtle
  Nairobi Naples Nebula Nectar Nile Nora Nova Nutmeg Oak Oasis Ocean Ochre Olive Onyx Opal Orchid Oscar Oslo
  Otto Palermo Palm Pearl Pebble Peony Petal Plum Poppy Porto Prague Prairie Primrose Quartz Quince Quito
  Rain Raven Reed Reef Reverie Ridge Riga River Robin Rosa Rowan Ruby Saffron Sage Sahara Sand Savanna
  Sequoia Serene Seville Shale Siena Sierra Sky Slate Snow Sofia Solace Solstice Sorrel Spruce Stella Storm
  Summit Tahiti Tansy Thistle Thyme Tide Timber Topaz Tulip Tundra Turin Umber Valencia Venice Vera Verona
  Vienna Violet Walnut Wheat Willow Wonder Wren Yarrow Yukon Zephyr Zest Zinnia
`);

/**
 * Thirteen moods and thirteen places, which combine to 169 phrases.
 */
const MOODS = words("Bright Distant Gentle Golden Hidden Lazy Misty Northern Quiet Silver Sleepy Warm Wild");
const PLACES = words("Bay Canyon Coast Forest Garden Harbor Island Lake Meadow Orchard River Shore Valley");
/**
 * The places vary fastest, so the slice drops "Bright Bay" and "Bright Canyon" and leaves 167
 * phrases. Reordering either list changes which two are dropped.
 */
const PHRASES = MOODS.flatMap((mood) => PLACES.map((place) => `${mood} ${place}`)).slice(2);

/** Listed a second time, which makes them twice as likely. */
const FAVORITES = words("Amelia Boulder Crocus Fog Ivy Mesa Porto Stella");

/** The names that materials without one get at random. */
export const DEFAULT_MATERIAL_NAMES: readonly string[] = [...SINGLE, ...PHRASES, ...FAVORITES];
