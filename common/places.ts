// Places and distances for stores without a map service. The server and the app use the same ones.

interface LatLng {
  lat: number;
  lng: number;
}

const EARTH_RADIUS = 6371;

/** Returns the distance in a straight line, in kilometres. */
export function straightKm(from: LatLng, to: LatLng): number {
  const toRadians = (degrees: number) => (degrees * Math.PI) / 180;
  const sinHalfLat = Math.sin(toRadians(to.lat - from.lat) / 2);
  const sinHalfLng = Math.sin(toRadians(to.lng - from.lng) / 2);
  const haversine =
    sinHalfLat ** 2 + Math.cos(toRadians(from.lat)) * Math.cos(toRadians(to.lat)) * sinHalfLng ** 2;
  return 2 * EARTH_RADIUS * Math.asin(Math.min(1, Math.sqrt(haversine)));
}

/** How much longer roads are than the straight line. */
const DETOUR_FACTOR = 1.3;

/** Estimates the distance by road, in kilometres. */
export const roadKm = (from: LatLng, to: LatLng): number => straightKm(from, to) * DETOUR_FACTOR;

export type Place = [
  name: string,
  city: string,
  state: string,
  pincode: string,
  lat: number,
  lng: number,
];

const delhi = (name: string, pincode: string, lat: number, lng: number): Place => [
  name,
  'New Delhi',
  'Delhi',
  pincode,
  lat,
  lng,
];

/** A town, whose name is also the name of the city. */
const town = (name: string, state: string, pincode: string, lat: number, lng: number): Place => [
  name,
  name,
  state,
  pincode,
  lat,
  lng,
];

/** The places that can be found without a map service. */
export const KNOWN_PLACES: Place[] = [
  // Districts of the sample city
  delhi('Connaught Place', '110001', 28.6315, 77.2167),
  delhi('Daryaganj', '110002', 28.6436, 77.2405),
  delhi('Lodhi Road', '110003', 28.5892, 77.2273),
  delhi('Rashtrapati Bhawan', '110004', 28.6143, 77.1994),
  delhi('Karol Bagh', '110005', 28.6519, 77.1909),
  delhi('Chandni Chowk', '110006', 28.6562, 77.2303),
  delhi('Kamla Nagar', '110007', 28.6816, 77.2045),
  delhi('Patel Nagar', '110008', 28.6509, 77.1686),
  delhi('Model Town', '110009', 28.7027, 77.1936),
  delhi('Delhi Cantonment', '110010', 28.5961, 77.1323),
  delhi('Chanakyapuri', '110021', 28.5946, 77.1887),
  delhi('Sarojini Nagar', '110023', 28.5766, 77.1964),
  delhi('Jangpura', '110014', 28.5838, 77.2442),
  delhi('Moti Nagar', '110015', 28.6577, 77.1426),
  delhi('Hauz Khas', '110016', 28.5494, 77.2001),
  delhi('Malviya Nagar', '110017', 28.5355, 77.2091),
  delhi('Tilak Nagar', '110018', 28.6365, 77.0965),
  delhi('Kalkaji', '110019', 28.5403, 77.2591),
  delhi('Okhla', '110020', 28.5338, 77.2726),
  delhi('R K Puram', '110022', 28.5651, 77.1751),
  delhi('Lajpat Nagar', '110024', 28.5677, 77.2433),
  delhi('New Friends Colony', '110025', 28.5672, 77.2686),
  delhi('Punjabi Bagh', '110026', 28.6684, 77.1324),
  delhi('Rajouri Garden', '110027', 28.6415, 77.1209),
  delhi('Safdarjung Enclave', '110029', 28.5645, 77.1949),
  delhi('Mehrauli', '110030', 28.5216, 77.1787),
  delhi('Gandhi Nagar Market', '110031', 28.6616, 77.2686),
  delhi('Shahdara', '110032', 28.6738, 77.2899),
  delhi('Azadpur', '110033', 28.7136, 77.1773),
  delhi('Pitampura', '110034', 28.6981, 77.1388),
  delhi('Ashok Vihar', '110052', 28.6921, 77.1743),
  delhi('Rohini', '110085', 28.7162, 77.1171),
  delhi('Greater Kailash', '110048', 28.5485, 77.2385),
  delhi('Defence Colony', '110049', 28.5731, 77.2327),
  delhi('Preet Vihar', '110092', 28.6415, 77.2949),
  delhi('Mayur Vihar', '110091', 28.6045, 77.2945),
  delhi('Janakpuri', '110058', 28.6219, 77.0878),
  delhi('Dwarka', '110075', 28.5921, 77.046),
  delhi('Vasant Kunj', '110070', 28.5293, 77.1539),
  delhi('Vasant Vihar', '110057', 28.5603, 77.1617),
  delhi('Saket', '110068', 28.5221, 77.2102),
  delhi('Sarita Vihar', '110076', 28.5291, 77.2898),
  delhi('Najafgarh', '110043', 28.6092, 76.9798),
  delhi('Narela', '110040', 28.8527, 77.0929),
  delhi('Burari', '110084', 28.7551, 77.2007),
  delhi('Badarpur', '110044', 28.4933, 77.3031),
  delhi('Uttam Nagar', '110059', 28.6196, 77.0556),
  delhi('Paschim Vihar', '110063', 28.6687, 77.1017),
  delhi('Inderlok', '110035', 28.6732, 77.1703),
  delhi('Palam', '110045', 28.5891, 77.0837),

  // Towns around the sample city
  town('Gurugram', 'Haryana', '122001', 28.4595, 77.0266),
  town('Faridabad', 'Haryana', '121001', 28.4089, 77.3178),
  town('Noida', 'Uttar Pradesh', '201301', 28.5355, 77.391),
  town('Greater Noida', 'Uttar Pradesh', '201310', 28.4744, 77.504),
  town('Ghaziabad', 'Uttar Pradesh', '201001', 28.6692, 77.4538),

  // Capitals of the states and territories
  town('Port Blair', 'Andaman and Nicobar Islands', '744101', 11.6234, 92.7265),
  town('Amaravati', 'Andhra Pradesh', '522020', 16.5131, 80.5165),
  town('Itanagar', 'Arunachal Pradesh', '791111', 27.0844, 93.6053),
  town('Dispur', 'Assam', '781006', 26.1433, 91.7898),
  town('Patna', 'Bihar', '800001', 25.5941, 85.1376),
  town('Chandigarh', 'Chandigarh', '160017', 30.7333, 76.7794),
  town('Raipur', 'Chhattisgarh', '492001', 21.2514, 81.6296),
  town('Daman', 'Dadra and Nagar Haveli and Daman and Diu', '396210', 20.3974, 72.8328),
  town('Panaji', 'Goa', '403001', 15.4909, 73.8278),
  town('Gandhinagar', 'Gujarat', '382010', 23.2156, 72.6369),
  town('Shimla', 'Himachal Pradesh', '171001', 31.1048, 77.1734),
  town('Srinagar', 'Jammu and Kashmir', '190001', 34.0837, 74.7973),
  town('Jammu', 'Jammu and Kashmir', '180001', 32.7266, 74.857),
  town('Ranchi', 'Jharkhand', '834001', 23.3441, 85.3096),
  town('Bengaluru', 'Karnataka', '560001', 12.9716, 77.5946),
  town('Thiruvananthapuram', 'Kerala', '695001', 8.5241, 76.9366),
  town('Leh', 'Ladakh', '194101', 34.1526, 77.5771),
  town('Kavaratti', 'Lakshadweep', '682555', 10.5669, 72.642),
  town('Bhopal', 'Madhya Pradesh', '462001', 23.2599, 77.4126),
  town('Mumbai', 'Maharashtra', '400001', 18.9388, 72.8354),
  town('Imphal', 'Manipur', '795001', 24.817, 93.9368),
  town('Shillong', 'Meghalaya', '793001', 25.5788, 91.8933),
  town('Aizawl', 'Mizoram', '796001', 23.7271, 92.7176),
  town('Kohima', 'Nagaland', '797001', 25.6751, 94.1086),
  town('Bhubaneswar', 'Odisha', '751001', 20.2961, 85.8245),
  town('Puducherry', 'Puducherry', '605001', 11.9416, 79.8083),
  town('Jaipur', 'Rajasthan', '302001', 26.9124, 75.7873),
  town('Gangtok', 'Sikkim', '737101', 27.3314, 88.6138),
  town('Chennai', 'Tamil Nadu', '600001', 13.0827, 80.2707),
  town('Hyderabad', 'Telangana', '500001', 17.385, 78.4867),
  town('Agartala', 'Tripura', '799001', 23.8315, 91.2868),
  town('Lucknow', 'Uttar Pradesh', '226001', 26.8467, 80.9462),
  town('Dehradun', 'Uttarakhand', '248001', 30.3165, 78.0322),
  town('Kolkata', 'West Bengal', '700001', 22.5726, 88.3639),

  // Other large towns
  town('Visakhapatnam', 'Andhra Pradesh', '530001', 17.6868, 83.2185),
  town('Vijayawada', 'Andhra Pradesh', '520001', 16.5062, 80.648),
  town('Tirupati', 'Andhra Pradesh', '517501', 13.6288, 79.4192),
  town('Guwahati', 'Assam', '781001', 26.1445, 91.7362),
  town('Silchar', 'Assam', '788001', 24.8333, 92.7789),
  town('Gaya', 'Bihar', '823001', 24.7914, 85.0002),
  town('Muzaffarpur', 'Bihar', '842001', 26.1209, 85.3647),
  town('Bilaspur', 'Chhattisgarh', '495001', 22.0797, 82.1409),
  town('Margao', 'Goa', '403601', 15.2832, 73.9862),
  town('Ahmedabad', 'Gujarat', '380001', 23.0225, 72.5714),
  town('Surat', 'Gujarat', '395003', 21.1702, 72.8311),
  town('Vadodara', 'Gujarat', '390001', 22.3072, 73.1812),
  town('Rajkot', 'Gujarat', '360001', 22.3039, 70.8022),
  town('Ambala', 'Haryana', '133001', 30.3782, 76.7767),
  town('Panipat', 'Haryana', '132103', 29.3909, 76.9635),
  town('Dharamshala', 'Himachal Pradesh', '176215', 32.219, 76.3234),
  town('Jamshedpur', 'Jharkhand', '831001', 22.8046, 86.2029),
  town('Dhanbad', 'Jharkhand', '826001', 23.7957, 86.4304),
  town('Mysuru', 'Karnataka', '570001', 12.2958, 76.6394),
  town('Mangaluru', 'Karnataka', '575001', 12.9141, 74.856),
  town('Hubballi', 'Karnataka', '580020', 15.3647, 75.124),
  town('Kochi', 'Kerala', '682001', 9.9312, 76.2673),
  town('Kozhikode', 'Kerala', '673001', 11.2588, 75.7804),
  town('Indore', 'Madhya Pradesh', '452001', 22.7196, 75.8577),
  town('Gwalior', 'Madhya Pradesh', '474001', 26.2183, 78.1828),
  town('Jabalpur', 'Madhya Pradesh', '482001', 23.1815, 79.9864),
  town('Pune', 'Maharashtra', '411001', 18.5204, 73.8567),
  town('Nagpur', 'Maharashtra', '440001', 21.1458, 79.0882),
  town('Nashik', 'Maharashtra', '422001', 19.9975, 73.7898),
  town('Thane', 'Maharashtra', '400601', 19.2183, 72.9781),
  town('Cuttack', 'Odisha', '753001', 20.4625, 85.883),
  town('Rourkela', 'Odisha', '769001', 22.2604, 84.8536),
  town('Ludhiana', 'Punjab', '141001', 30.901, 75.8573),
  town('Amritsar', 'Punjab', '143001', 31.634, 74.8723),
  town('Jalandhar', 'Punjab', '144001', 31.326, 75.5762),
  town('Jodhpur', 'Rajasthan', '342001', 26.2389, 73.0243),
  town('Udaipur', 'Rajasthan', '313001', 24.5854, 73.7125),
  town('Kota', 'Rajasthan', '324001', 25.2138, 75.8648),
  town('Coimbatore', 'Tamil Nadu', '641001', 11.0168, 76.9558),
  town('Madurai', 'Tamil Nadu', '625001', 9.9252, 78.1198),
  town('Salem', 'Tamil Nadu', '636001', 11.6643, 78.146),
  town('Warangal', 'Telangana', '506002', 17.9689, 79.5941),
  town('Kanpur', 'Uttar Pradesh', '208001', 26.4499, 80.3319),
  town('Agra', 'Uttar Pradesh', '282001', 27.1767, 78.0081),
  town('Varanasi', 'Uttar Pradesh', '221001', 25.3176, 82.9739),
  town('Prayagraj', 'Uttar Pradesh', '211001', 25.4358, 81.8463),
  town('Meerut', 'Uttar Pradesh', '250001', 28.9845, 77.7064),
  town('Haridwar', 'Uttarakhand', '249401', 29.9457, 78.1642),
  town('Howrah', 'West Bengal', '711101', 22.5958, 88.2636),
  town('Siliguri', 'West Bengal', '734001', 26.7271, 88.3953),
  town('Durgapur', 'West Bengal', '713201', 23.5204, 87.3119),
];
